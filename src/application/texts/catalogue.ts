/**
 * Every text of the screens, by area and language. A new text is one line in both languages, with
 * the same placeholders; Russian tells which texts there are. The areas stay apart because joining
 * thousands of texts into one object would hold up every window that starts.
 */
import { DEFAULT_SPEAKER_NAMES } from '../../domain/calls.ts';
import enTextsAccount from './en/account.json' with { type: 'json' };
import enTextsAuth from './en/auth.json' with { type: 'json' };
import enTextsChat from './en/chat.json' with { type: 'json' };
import enTextsCommon from './en/common.json' with { type: 'json' };
import enTextsDecisions from './en/decisions.json' with { type: 'json' };
import enTextsLanguageTools from './en/language-tools.json' with { type: 'json' };
import enTextsOnboarding from './en/onboarding.json' with { type: 'json' };
import enTextsPeers from './en/peers.json' with { type: 'json' };
import enTextsProjects from './en/projects.json' with { type: 'json' };
import enTextsRemote from './en/remote.json' with { type: 'json' };
import enTextsRemoteJobs from './en/remote-jobs.json' with { type: 'json' };
import enTextsRemoteUpdate from './en/remote-update.json' with { type: 'json' };
import enTextsScheduled from './en/scheduled.json' with { type: 'json' };
import enTextsSettings from './en/settings.json' with { type: 'json' };
import enTextsTranscription from './en/transcription.json' with { type: 'json' };
import enTextsTranscriptionSearch from './en/transcription-search.json' with { type: 'json' };
import enTextsWorkspace from './en/workspace.json' with { type: 'json' };
import ruTextsAccount from './ru/account.json' with { type: 'json' };
import ruTextsAuth from './ru/auth.json' with { type: 'json' };
import ruTextsChat from './ru/chat.json' with { type: 'json' };
import ruTextsCommon from './ru/common.json' with { type: 'json' };
import ruTextsDecisions from './ru/decisions.json' with { type: 'json' };
import ruTextsLanguageTools from './ru/language-tools.json' with { type: 'json' };
import ruTextsOnboarding from './ru/onboarding.json' with { type: 'json' };
import ruTextsPeers from './ru/peers.json' with { type: 'json' };
import ruTextsProjects from './ru/projects.json' with { type: 'json' };
import ruTextsRemote from './ru/remote.json' with { type: 'json' };
import ruTextsRemoteJobs from './ru/remote-jobs.json' with { type: 'json' };
import ruTextsRemoteUpdate from './ru/remote-update.json' with { type: 'json' };
import ruTextsScheduled from './ru/scheduled.json' with { type: 'json' };
import ruTextsSettings from './ru/settings.json' with { type: 'json' };
import ruTextsTranscription from './ru/transcription.json' with { type: 'json' };
import ruTextsTranscriptionSearch from './ru/transcription-search.json' with { type: 'json' };
import ruTextsWorkspace from './ru/workspace.json' with { type: 'json' };

export type UiLanguage = 'ru' | 'en';

export const RU_TEXTS = [
  ruTextsCommon,
  ruTextsAuth,
  ruTextsLanguageTools,
  ruTextsChat,
  ruTextsWorkspace,
  ruTextsProjects,
  ruTextsSettings,
  ruTextsScheduled,
  ruTextsDecisions,
  ruTextsOnboarding,
  ruTextsPeers,
  ruTextsRemote,
  ruTextsRemoteUpdate,
  ruTextsRemoteJobs,
  ruTextsAccount,
  ruTextsTranscription,
  speakerTexts('ru'),
  ruTextsTranscriptionSearch,
] as const;

export type TextKey = KeyOf<(typeof RU_TEXTS)[number]>;

export const EN_TEXTS: SameTexts<typeof RU_TEXTS> = [
  enTextsCommon,
  enTextsAuth,
  enTextsLanguageTools,
  enTextsChat,
  enTextsWorkspace,
  enTextsProjects,
  enTextsSettings,
  enTextsScheduled,
  enTextsDecisions,
  enTextsOnboarding,
  enTextsPeers,
  enTextsRemote,
  enTextsRemoteUpdate,
  enTextsRemoteJobs,
  enTextsAccount,
  enTextsTranscription,
  speakerTexts('en'),
  enTextsTranscriptionSearch,
];

type KeyOf<Texts> = Texts extends unknown ? keyof Texts : never;
type SameTexts<Areas> = {
  readonly [Area in keyof Areas]: Readonly<Record<keyof Areas[Area], string>>;
};

const UI_TEXTS: Readonly<Record<UiLanguage, readonly Readonly<Record<string, string>>[]>> = {
  ru: RU_TEXTS,
  en: EN_TEXTS,
};

export function textOf(language: UiLanguage, key: string): string | undefined {
  const area = UI_TEXTS[language].find(texts => Object.hasOwn(texts, key));
  return area?.[key];
}

/** Exported transcripts name the speakers in the same words. */
function speakerTexts(language: UiLanguage) {
  const { me, other, room } = DEFAULT_SPEAKER_NAMES[language];
  return {
    'transcription.speaker.me': me,
    'transcription.speaker.other': `${other} {n}`,
    'transcription.speaker.room': `${room} {n}`,
  } as const;
}
