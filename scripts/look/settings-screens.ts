/** The pages of the settings on which the user makes something, and what sets the agent of one task. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SettingsSectionId } from '../../src/application/settings/settings-sections.ts';
import { DEFAULT_LANGUAGE_TOOLS } from '../../src/domain/language-tools/language-tools.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import { agentProfile } from '../../test/support/agent/agent-profile.ts';
import type { Road, Screen, Stage } from './stage.ts';

const AGENTS = {
  ru: [
    ['Редактор договоров', 'Сверяет договор с образцом и показывает расхождения'],
    ['Бухгалтер', 'Сводит счета и находит ошибки в суммах'],
  ],
  en: [
    ['Contract editor', 'Compares a contract with the template and shows what differs'],
    ['Bookkeeper', 'Sums up invoices and finds errors in the amounts'],
  ],
} as const;

const RULES = [
  { tool: 'bash', pattern: 'git push*', action: 'ask' },
  { tool: 'edit', pattern: '*.env', action: 'deny' },
] as const;

const CONNECTORS = [
  { id: 'linear', catalogId: 'linear', enabled: true },
  {
    id: 'custom_1',
    name: 'Warehouse',
    url: 'https://tools.example.org/mcp',
    auth: 'none',
    enabled: true,
    status: 'connected',
  },
] as const;

export const SETTINGS_SCREENS: readonly Screen[] = [
  { name: 'settings-models', open: opensSettings('models'), scrolls: '.settings-body' },
  { name: 'settings-code', open: opensSettings('code'), scrolls: '.settings-body' },
  { name: 'own-programs', open: addOwnProgram, scrolls: '.dialog-body:has(> .language-tools)' },
  { name: 'settings-agents', open: showAgents },
  { name: 'agent-editor', open: editAgent },
  { name: 'agent-rules', open: addAgentRule },
  { name: 'settings-commands', open: showCommands, scrolls: '.settings-body' },
  { name: 'command-editor', open: editCommand, scrolls: '.dialog-body' },
  { name: 'settings-skills', open: showSkills },
  { name: 'skill-editor', open: editSkill, scrolls: '.settings-body' },
  { name: 'settings-connectors', open: showConnectors },
  { name: 'connector-import', open: showConnectorImport },
  { name: 'settings-memory', open: showMemory, scrolls: '.settings-body' },
  { name: 'settings-isolation', open: opensSettings('isolation'), scrolls: '.settings-body' },
  { name: 'settings-folders', open: opensSettings('folders') },
  { name: 'settings-permissions', open: opensSettings('permissions') },
  { name: 'agent-settings', open: openAgentSettings },
  { name: 'task-connectors', open: showTaskConnectors },
  { name: 'permission-rules', open: showRules },
];

export function opensSettings(section: SettingsSectionId): Road {
  return async ({ app, t }) => {
    await app.press('Control+,');
    await app.click({ css: `.settings-nav [title="${t(`settings.${section}`)}"]` });
  };
}

const SKILLS = {
  ru: ['Собирает недельный отчёт из таблиц продаж', 'Возьми таблицы и сведи их.'],
  en: ['Builds the weekly report from the sales tables', 'Take the tables and sum them up.'],
} as const;

async function showSkills(stage: Stage): Promise<void> {
  const [description, body] = SKILLS[stage.t.language];
  for (const name of ['weekly-report', 'price-list']) {
    await stage.app.call('skills.save', null, { name, description, body });
  }
  await stage.app.call('skills.setEnabled', 'price-list', false);
  await opensSettings('skills')(stage);
}

async function editSkill(stage: Stage): Promise<void> {
  await showSkills(stage);
  await stage.app.click(stage.t('skills.edit', { name: 'weekly-report' }));
}

async function showMemory(stage: Stage): Promise<void> {
  const [text] = SKILLS[stage.t.language];
  await stage.app.call('memory.saveInstructions', text);
  await stage.app.call('memory.write', 'reports.md', text);
  await opensSettings('memory')(stage);
  await stage.app.click(stage.t('memory.editFile', { name: 'reports.md' }));
}

async function showAgents(stage: Stage): Promise<void> {
  const agents = AGENTS[stage.t.language].map(([name, description], index) => ({
    ...agentProfile(`a${index}`, name),
    description,
    use: index === 0 ? 'primary' : 'both',
    canEdit: index === 0,
  }));
  await stage.app.call('settings.save', { agents });
  await opensSettings('agents')(stage);
}

async function editAgent(stage: Stage): Promise<void> {
  await showAgents(stage);
  const [[name]] = AGENTS[stage.t.language];
  await stage.app.click(stage.t('settings.agents.edit', { name }));
  await stage.app.click(stage.t('settings.agents.advanced'));
}

async function addAgentRule(stage: Stage): Promise<void> {
  await editAgent(stage);
  await stage.app.click(stage.t('rules.preset.push'));
  await stage.app.click(stage.t('rules.preset.env'));
}

async function showCommands(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const preset = 'commands.preset.summary';
  const command = {
    id: 'cmd_1',
    name: t(`${preset}.name`),
    description: t(`${preset}.description`),
    template: t(`${preset}.template`),
    agent: 'verdal-plan',
  };
  await app.call('settings.save', { commands: [command] });
  await opensSettings('commands')(stage);
}

async function editCommand(stage: Stage): Promise<void> {
  const { app } = stage;
  await opensSettings('commands')(stage);
  await app.click(/^\/translate/);
  await app.click({ css: '.command-trial input' });
  await app.type('"May report.docx" English');
}

export async function openAgentSettings({ app, t }: Stage): Promise<void> {
  await app.click(new RegExp(`^${t('agentSettings.title')}: `));
}

async function showRules(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const defaultTask = { ...DEFAULT_TASK_SETTINGS, permissionRules: RULES };
  await app.call('settings.save', { defaultTask });
  await openAgentSettings(stage);
  await app.click(new RegExp(`^${t('agentSettings.rules')}`));
  await app.click(t('rules.preset.tests'));
  await app.click({ css: '.rules-check input' });
  await app.type('git push origin main');
}

async function addOwnProgram(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const formatter = {
    id: 'order',
    command: ['sort', '-o', '$FILE', '$FILE'],
    extensions: ['.txt'],
  };
  const languageTools = { ...DEFAULT_LANGUAGE_TOOLS, formatters: [formatter] };
  await app.call('settings.save', { defaultTask: { ...DEFAULT_TASK_SETTINGS, languageTools } });
  await opensSettings('code')(stage);
  await app.click(new RegExp(`^${t('settings.code.programs')}`));
  await app.click(t('languageTools.id'));
  await app.type('tidy');
  await app.click(t('common.save'));
}

async function showTaskConnectors(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, connectors: ['custom_1'] };
  await app.call('settings.save', {
    connectors: CONNECTORS,
    defaultTask: { ...DEFAULT_TASK_SETTINGS, tools },
  });
  await openAgentSettings(stage);
  await app.click(new RegExp(`^${RegExp.escape(t('tools.connectors'))}`));
}

/** One that is connected, one that isn't, and a server of the user's own. */
async function showConnectors(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await app.call('settings.save', { connectors: CONNECTORS });
  await opensSettings('connectors')(stage);
  await app.see(t('settings.connectors.custom'));
}

async function showConnectorImport(stage: Stage): Promise<void> {
  const { app, profile, t } = stage;
  const mcpServers = {
    linear: { url: 'https://mcp.linear.app/mcp' },
    github: { url: 'https://api.githubcopilot.com/mcp/' },
    notes: { command: 'npx', args: ['-y', 'notes-server'] },
    warehouse: { url: 'https://tools.example.org/mcp', headers: { 'X-Key': 'key' } },
  };
  writeFileSync(join(profile.home, '.claude.json'), JSON.stringify({ mcpServers }));
  await opensSettings('connectors')(stage);
  await app.click(t('import.button'));
  await app.click(new RegExp(`^${t('import.from.claude')}`));
  await app.see(new RegExp(t('import.source.claudeCode')));
}
