/**
 * The services of the catalogue, in its order. An address is here only when the provider's own pages
 * (`evidence`) give it: the user's key goes there.
 */
import type { ConnectorApiKeySpec, ConnectorCatalogEntry } from './catalog-entry.ts';

const CHECKED = { checkedAt: '2026-10-26' } as const;
const LOCAL = { ...CHECKED, transport: 'local', auth: 'none', url: '' } as const;
const REMOTE = { ...CHECKED, transport: 'remote' } as const;
const REFERENCE_SERVERS = 'https://github.com/modelcontextprotocol/servers';
const BEARER: ConnectorApiKeySpec = {
  placement: 'header',
  name: 'Authorization',
  prefix: 'Bearer ',
};

export const CONNECTOR_CATALOG: readonly ConnectorCatalogEntry[] = [
  {
    ...LOCAL,
    id: 'filesystem',
    name: 'Filesystem',
    category: 'development',
    description: {
      en: 'Read, write, and search local files with sandboxed directory access.',
      ru: 'Файлы и каталоги в разрешённых папках',
    },
    command: ['npx', '--yes', '@modelcontextprotocol/server-filesystem@2.0.1'],
    binary: 'mcp-server-filesystem',
    evidence: [`${REFERENCE_SERVERS}/tree/main/src/filesystem`],
  },
  {
    ...REMOTE,
    id: 'stripe',
    name: 'Stripe',
    category: 'finance',
    description: {
      en: 'Work with payments, customers and billing in your Stripe account.',
      ru: 'Платежи, клиенты и счета Stripe',
    },
    auth: 'oauth',
    url: 'https://mcp.stripe.com',
    evidence: [
      'https://github.com/stripe/ai/blob/05661d631eda554099a032929645855161b58f36/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'linear',
    name: 'Linear',
    category: 'productivity',
    description: {
      en: 'Read and write Linear issues, projects, and cycles.',
      ru: 'Задачи, проекты и циклы Linear',
    },
    auth: 'oauth',
    url: 'https://mcp.linear.app/mcp',
    evidence: [
      'https://github.com/linear/cursor-plugin/blob/0d63204e74eb082de1dd040ab89913870d5973b8/mcp.json',
      'https://github.com/linear/cursor-plugin/blob/02eed84facc65d2d29a624847cc49b80297d16dc/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'neon',
    name: 'Neon',
    category: 'data',
    description: {
      en: 'Manage Neon projects and their Postgres databases.',
      ru: 'Проекты Neon и их базы Postgres',
    },
    auth: 'oauth',
    url: 'https://mcp.neon.tech/mcp',
    evidence: [
      'https://github.com/neondatabase/mcp-server-neon/blob/00c90acc157b07585fd4c01bd6387332c1b721dd/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'gitlab',
    name: 'GitLab',
    category: 'development',
    description: {
      en: 'Work with GitLab issues, merge requests and pipelines.',
      ru: 'Задачи, запросы на слияние и конвейеры GitLab',
    },
    auth: 'oauth',
    url: 'https://gitlab.com/api/v4/mcp',
    evidence: [
      'https://github.com/gitlabhq/gitlabhq/blob/022c564192dab26760202ec8e23991c7a549231a/doc/user/gitlab_duo/model_context_protocol/mcp_server.md',
    ],
  },
  {
    ...LOCAL,
    id: 'memory',
    name: 'Memory',
    category: 'ai',
    description: {
      en: 'A persistent knowledge graph the assistant can read and write across sessions.',
      ru: 'Локальный граф памяти',
    },
    command: ['npx', '--yes', '@modelcontextprotocol/server-memory@2026.8.31'],
    binary: 'mcp-server-memory',
    evidence: [`${REFERENCE_SERVERS}/tree/main/src/memory`],
  },
  {
    ...LOCAL,
    id: 'sequentialthinking',
    name: 'Sequential Thinking',
    category: 'ai',
    description: {
      en: 'A structured tool that helps the model think step-by-step before answering.',
      ru: 'Структурированные шаги рассуждения',
    },
    command: ['npx', '--yes', '@modelcontextprotocol/server-sequential-thinking@2026.8.31'],
    binary: 'mcp-server-sequential-thinking',
    evidence: [`${REFERENCE_SERVERS}/tree/main/src/sequentialthinking`],
  },
  {
    ...REMOTE,
    id: 'sentry',
    name: 'Sentry',
    category: 'devops',
    description: {
      en: 'Investigate errors and issues in your Sentry projects.',
      ru: 'Ошибки и сбои в проектах Sentry',
    },
    auth: 'oauth',
    url: 'https://mcp.sentry.dev/mcp',
    evidence: ['https://docs.sentry.io/ai/mcp/'],
  },
  {
    ...REMOTE,
    id: 'supabase',
    name: 'Supabase',
    category: 'data',
    description: {
      en: 'Manage Supabase projects and query their databases.',
      ru: 'Проекты Supabase и запросы к их базам',
    },
    auth: 'oauth',
    url: 'https://mcp.supabase.com/mcp',
    evidence: [
      'https://github.com/supabase-community/supabase-mcp/blob/05a82e231fac7b92fd0f6fa9909897f44c1bfa07/packages/mcp-server-supabase/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'cloudflare',
    name: 'Cloudflare',
    category: 'devops',
    description: {
      en: 'Manage Workers, DNS, storage and other Cloudflare resources.',
      ru: 'Workers, DNS, хранилища и другое в Cloudflare',
    },
    auth: 'oauth',
    url: 'https://mcp.cloudflare.com/mcp',
    evidence: [
      'https://github.com/cloudflare/mcp/blob/01eca70c74b075ec3b629c904091c11125d33331/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'notion',
    name: 'Notion',
    category: 'productivity',
    description: {
      en: 'Search, read and create Notion pages and database rows.',
      ru: 'Страницы и базы данных Notion',
    },
    auth: 'oauth',
    url: 'https://mcp.notion.com/mcp',
    evidence: [
      'https://github.com/makenotion/claude-code-notion-plugin/blob/334aff5730694b8ff9228418a9d4462447180a7d/.mcp.json',
    ],
  },
  {
    ...REMOTE,
    id: 'exa',
    name: 'Exa',
    category: 'ai',
    description: {
      en: 'Semantic search over a curated, high-quality index — built for AI.',
      ru: 'Смысловой поиск по интернету для ИИ',
    },
    auth: 'none',
    url: 'https://mcp.exa.ai/mcp',
    evidence: [
      'https://github.com/exa-labs/exa-mcp-server/blob/025ec331980ed7ac58a2592143e4739864feec4b/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'todoist',
    name: 'Todoist',
    category: 'productivity',
    description: {
      en: 'Read and change your Todoist tasks and projects.',
      ru: 'Задачи и проекты Todoist',
    },
    auth: 'oauth',
    url: 'https://ai.todoist.net/mcp',
    evidence: [
      'https://github.com/Doist/todoist-mcp/blob/1a0c8ba28af382a2f5105a0b847b1bf6908819f4/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'packrift',
    name: 'Packrift MCP',
    category: 'other',
    description: {
      en: 'Find packaging that fits an item and check price, stock and shipping.',
      ru: 'Подбор упаковки: цена, наличие, доставка',
    },
    auth: 'none',
    url: 'https://mcp.packrift.com/mcp',
    evidence: [
      'https://github.com/Packrift/packrift-mcp/blob/05b11bbfb59c550ff52840beabf1cc6744d482f9/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'feedjolt',
    name: 'Feedjolt',
    category: 'productivity',
    description: {
      en: 'Read customer feedback, the roadmap and the changelog.',
      ru: 'Отзывы клиентов, планы и список изменений',
    },
    auth: 'oauth',
    url: 'https://api.feedjolt.com/mcp/reader/',
    evidence: [
      'https://github.com/luodaint/feedjolt-cursor-plugin/blob/228f19dd36cca35e89507a1aef0de671055fec29/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'screensdesign',
    name: 'ScreensDesign MCP',
    category: 'design',
    description: {
      en: 'Study the screens, onboarding flows and paywalls of real apps.',
      ru: 'Экраны и сценарии настоящих приложений',
    },
    auth: 'oauth',
    url: 'https://api.screensdesign.com/v1/mcp',
    evidence: [
      'https://github.com/screensdesign-com/screensdesign-agent-skill/blob/014c8dc42ed63c9c1c1b4be3c5642351d4787a78/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'vidmoat',
    name: 'Vidmoat',
    category: 'design',
    description: {
      en: 'Edit video timelines, add captions and render the result.',
      ru: 'Монтаж видео, субтитры и рендеринг',
    },
    auth: 'oauth',
    url: 'https://api.vidmoat.com/api/mcp',
    evidence: [
      'https://github.com/fredabila/vidmoat-recipes/blob/44acf11bb40fe57daaafd67271f96db659217635/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'superagnt',
    name: 'superagnt_',
    category: 'ai',
    description: {
      en: 'Research markets, leads and search rankings with live social and company data.',
      ru: 'Рынки, клиенты и позиции в поиске',
    },
    auth: 'oauth',
    url: 'https://mcp.superagnt.com/mcp',
    evidence: [
      'https://github.com/superagnt/plugins/blob/043e0767ca9a23be915ec38eb15e7566172ad9df/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'entityreach',
    name: 'EntityReach Public MCP',
    category: 'data',
    description: {
      en: 'Get product facts, guides and a sample analysis of a corporate group.',
      ru: 'Справка о продукте и пример анализа группы',
    },
    auth: 'none',
    url: 'https://entityreach.com/api/public-mcp',
    evidence: [
      'https://github.com/sens663/entityreach-mcp/blob/0e78cd7bb52950d0d839b9be8e437bbeabee6ea0/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'arcmira-youtube-transcript-search',
    name: 'Arcmira: YouTube Transcript Search',
    category: 'ai',
    description: {
      en: 'Find quotes, mentions and sponsors in YouTube transcripts.',
      ru: 'Цитаты и упоминания в расшифровках YouTube',
    },
    auth: 'oauth',
    url: 'https://mcp.arcmira.com/mcp',
    evidence: [
      'https://github.com/arcmira/mcp/blob/09692b997e040ee27e502f6ec4365d46013aea3a/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'aident-loadout',
    name: 'Aident Loadout',
    category: 'ai',
    description: {
      en: 'Find and run actions in the work apps that you have connected.',
      ru: 'Действия в подключённых рабочих сервисах',
    },
    auth: 'oauth',
    url: 'https://loadout.aident.ai/mcp',
    evidence: [
      'https://github.com/Aident-AI/aident-skill/blob/167450ad813bdbab207a9eb28eb7a153e8fe9dca/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'neuronto',
    name: 'Neuronto',
    category: 'ai',
    description: {
      en: 'Search public registries for MCP servers, agents and APIs.',
      ru: 'Поиск серверов MCP, агентов и API в реестрах',
    },
    auth: 'none',
    url: 'https://neuronto.com/mcp',
    evidence: [
      'https://github.com/neuronto/agentic-resource-discovery/blob/032ad6529318d285a9deef00546a6814e2e0c25a/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'cliptalk',
    name: 'ClipTalk',
    category: 'design',
    description: {
      en: 'Make and edit short videos with voice-over, captions and music.',
      ru: 'Короткие видео с озвучкой, титрами и музыкой',
    },
    auth: 'oauth',
    url: 'https://www.cliptalk.pro/mcp',
    evidence: [
      'https://github.com/payamsaremi/cliptalk-mcp/blob/02188f3cf1482db737c662c4d239ab3ee707da90/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'maqami-travel',
    name: 'MAQAMI Travel',
    category: 'other',
    description: { en: 'Search for hotels and flights to book.', ru: 'Поиск отелей и авиабилетов' },
    auth: 'none',
    url: 'https://mcp.maqami.co/',
    evidence: [
      'https://github.com/negm17111995/mcp-server/blob/1735648b1fdde96a3d077ffd9c75a2a5f8fd3473/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'whooshly',
    name: 'Whooshly MCP',
    category: 'other',
    description: {
      en: 'Create short links, QR codes, contact cards and landing pages.',
      ru: 'Короткие ссылки, QR-коды, визитки и страницы',
    },
    auth: 'oauth',
    url: 'https://app.whooshly.co/api/mcp',
    evidence: [
      'https://github.com/ankurmans/whooshly-mcp/blob/0a8e90cc5e7999b423286f04092fbe2481e50304/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'skycloak',
    name: 'Skycloak',
    category: 'devops',
    description: {
      en: 'Manage hosted Keycloak clusters, realms, users and single sign-on.',
      ru: 'Облачный Keycloak: области, пользователи, вход',
    },
    auth: 'oauth',
    url: 'https://mcp.skycloak.io',
    evidence: [
      'https://github.com/sky-cloak/skycloak-mcp/blob/01c3f47db10baa8f30711d9152a5bb3099575120/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'jithox',
    name: 'Jithox',
    category: 'finance',
    description: {
      en: 'Check invoices and bank details before a payment.',
      ru: 'Проверка счетов и реквизитов перед оплатой',
    },
    auth: 'none',
    url: 'https://jithox.com/api/mcp',
    evidence: [
      'https://github.com/victor-emmanuel-c/jithox-mcp/blob/0b19fe01c3da6bd6963717ddb55fb9d46297dcb3/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'openmapp',
    name: 'OpenMapp',
    category: 'data',
    description: {
      en: 'Find Brazilian jiu-jitsu gyms in the US, with timetables and drop-in fees.',
      ru: 'Залы бразильского джиу-джитсу в США',
    },
    auth: 'none',
    url: 'https://www.openmapp.com/mcp',
    evidence: [
      'https://github.com/burmanharry/openmapp/blob/06643895f6cc3741b1c21cb71c027f5d12b471de/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'argorant',
    name: 'Argorant',
    category: 'ai',
    description: {
      en: 'Find business contacts and run email campaigns.',
      ru: 'Деловые контакты и почтовые рассылки',
    },
    auth: 'oauth',
    url: 'https://mcp.argorant.com/mcp',
    evidence: [
      'https://github.com/argorant/argorant-mcp/blob/33057a2cec627d607492d8b5ce96c32dce6a03f8/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'getsign',
    name: 'GetSign MCP',
    category: 'productivity',
    description: {
      en: 'Send documents from monday.com boards for signature and track them.',
      ru: 'Подписание документов с досок monday.com',
    },
    auth: 'oauth',
    url: 'https://mcp.getsign.io/mcp',
    evidence: [
      'https://github.com/Getsign-JP/getsign-mcp-plugin/blob/1c506cf6b28acea02761d38e751fd8ba800c4c75/plugins/getsign/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'send21',
    name: 'send21',
    category: 'finance',
    description: {
      en: 'Prepare crypto payments and pay links that you sign in your own wallet.',
      ru: 'Криптоплатежи, которые вы подписываете сами',
    },
    auth: 'oauth',
    url: 'https://send21.io/mcp/oauth',
    evidence: [
      'https://github.com/send21io/mcp/blob/3f9295a76125db1f86afd7f2122b9b9ff64c544e/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'ruagentic',
    name: 'RUAGENTIC Directory',
    category: 'ai',
    description: {
      en: 'Look up MCP servers, clients and agents in a public directory.',
      ru: 'Каталог серверов MCP, клиентов и агентов',
    },
    auth: 'none',
    url: 'https://ruagentic.com/mcp',
    evidence: [
      'https://github.com/sam1siam/ruagentic-directory/blob/22aac2fe183a1c8adb1c34cfd18b33548e7b02c7/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'entergram-telegram',
    name: 'Entergram Telegram MCP',
    category: 'communication',
    description: {
      en: 'Work with Telegram chats, contacts and tickets in the Entergram CRM.',
      ru: 'Чаты и контакты Telegram в CRM Entergram',
    },
    auth: 'oauth',
    url: 'https://mcp.entergram.com/mcp',
    evidence: [
      'https://github.com/EntergramCRM/Telegram-MCP/blob/01aebb58dbca0d96b1d43e2d173a17391b69bb57/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'dialmcp',
    name: 'DialMCP',
    category: 'communication',
    description: {
      en: 'Place phone calls to US and Canadian numbers and get their transcripts.',
      ru: 'Звонки в США и Канаду с расшифровкой',
    },
    auth: 'oauth',
    url: 'https://mcp.dialmcp.com/mcp',
    evidence: [
      'https://github.com/SkillfulAgents/dialmcp-connector/blob/22736fab40dc06df86737f379a34ea059475eb1d/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'atlarium',
    name: 'Atlarium Habitat Database MCP',
    category: 'data',
    description: {
      en: 'Get habitat data and advice for aquariums and terrariums.',
      ru: 'Условия для аквариумов и террариумов',
    },
    auth: 'none',
    url: 'https://mcp.atlarium.bio/mcp',
    evidence: [
      'https://github.com/techgardeners/atlarium-mcp/blob/a47db7c7628b7aad6f77d199264f905071348d1a/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'salestouch',
    name: 'SalesTouch',
    category: 'communication',
    description: {
      en: 'Research prospects on LinkedIn and handle outreach messages.',
      ru: 'Поиск клиентов в LinkedIn и переписка с ними',
    },
    auth: 'oauth',
    url: 'https://www.salestouch.io/api/mcp',
    evidence: [
      'https://github.com/antoineDsh/SalesTouch/blob/108492657f53e9f9c0715feb76abdb0941638275/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'echo-ai',
    name: 'Echo AI',
    category: 'productivity',
    description: {
      en: 'Inspect and message your Echo AI chatbots and read their analytics.',
      ru: 'Чат-боты Echo AI и их статистика',
    },
    auth: 'oauth',
    url: 'https://auth.echoai.so/functions/v1/mcp',
    evidence: [
      'https://github.com/darthdens/echo-mcp-server',
      'https://github.com/darthdens/echo-mcp-server/blob/eb7d7c85177dc1ee479827886848da327ed12e19/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'llm-pulse',
    name: 'LLM Pulse',
    category: 'data',
    description: {
      en: 'See how a brand is mentioned and cited in the answers of AI search.',
      ru: 'Упоминания бренда в ответах ИИ-поиска',
    },
    auth: 'oauth',
    url: 'https://api.llmpulse.ai/api/v1/mcp',
    evidence: [
      'https://github.com/LLM-Pulse/llmpulse-mcp/blob/1d9b9384ea4baff3f732d23902f775d07c1c5346/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'shipmail',
    name: 'Shipmail MCP Server',
    category: 'communication',
    description: {
      en: 'Read and send mail and manage mailboxes on your own domain.',
      ru: 'Почта и ящики на вашем домене',
    },
    auth: 'oauth',
    url: 'https://shipmail.to/api/mcp',
    evidence: [
      'https://github.com/shipmail-to/shipmail-mcp/blob/11912b6b25a703996261ead04816ca2f5c86a767/README.md',
      'https://github.com/shipmail-to/shipmail-mcp/blob/11912b6b25a703996261ead04816ca2f5c86a767/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'pairoa',
    name: 'Pairoa',
    category: 'communication',
    description: {
      en: 'Get matched privately with co-founders, hires and collaborators.',
      ru: 'Подбор партнёров, сотрудников и соавторов',
    },
    auth: 'oauth',
    url: 'https://mcp.pairoa.com',
    evidence: [
      'https://github.com/pairoa/docs/blob/0d4b57b5757f89491be473e190f918903427594b/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'magic',
    name: 'Magic (21st.dev)',
    category: 'design',
    description: {
      en: 'Find and generate interface components and themes.',
      ru: 'Компоненты и темы интерфейса',
    },
    auth: 'oauth',
    url: 'https://21st.dev/api/mcp',
    evidence: [
      'https://github.com/21st-dev/codex-plugin/blob/9624115a4c67c0762d242c2e785fc884cb6f940d/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'firecrawl',
    name: 'Firecrawl',
    category: 'ai',
    description: {
      en: 'Scrape, search and extract content from websites.',
      ru: 'Сбор и извлечение содержимого сайтов',
    },
    auth: 'oauth',
    url: 'https://mcp.firecrawl.dev/v2/mcp-oauth',
    evidence: [
      'https://docs.firecrawl.dev/mcp-server/oauth.md',
      'https://docs.firecrawl.dev/developer-guides/mcp-setup-guides/oauth',
    ],
  },
  {
    ...REMOTE,
    id: 'financial-datasets',
    name: 'Financial Datasets',
    category: 'finance',
    description: {
      en: 'Get US stock prices, financial statements and SEC filings.',
      ru: 'Котировки и отчётность компаний США',
    },
    auth: 'oauth',
    url: 'https://mcp.financialdatasets.ai/',
    evidence: [
      'https://github.com/financial-datasets/cursor-plugin/blob/2a7003db8716c45a00f5e9f5a81f7c3a30238c36/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'elevenlabs-1',
    name: 'ElevenLabs',
    category: 'ai',
    description: {
      en: 'Enables interaction with Text to Speech and audio processing APIs for MCP clients.',
      ru: 'Озвучивание текста и обработка звука',
    },
    auth: 'oauth',
    url: 'https://api.elevenlabs.io/v1/mcp',
    oauthClient: 'metadata',
    evidence: [
      'https://github.com/elevenlabs/plugin/blob/00642aa907d94ecfd85db1f67b0c0f41a1812091/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'clickhouse',
    name: 'ClickHouse Cloud',
    category: 'data',
    description: {
      en: 'Explore ClickHouse Cloud schemas and run read-only queries.',
      ru: 'Схемы ClickHouse Cloud и запросы на чтение',
    },
    auth: 'oauth',
    url: 'https://mcp.clickhouse.cloud/mcp',
    evidence: [
      'https://clickhouse.com/docs/use-cases/AI/MCP/remote_mcp',
      'https://clickhouse.com/docs/products/cloud/features/ai-ml/remote-mcp',
    ],
  },
  {
    ...REMOTE,
    id: 'semgrep',
    name: 'Semgrep',
    category: 'development',
    description: { en: 'Scan code for security flaws.', ru: 'Поиск уязвимостей в коде' },
    auth: 'oauth',
    url: 'https://mcp.semgrep.ai/mcp',
    evidence: [
      'https://github.com/semgrep/semgrep/blob/046068649a8b07ab1d138010487e6ca61af303fd/cli/src/semgrep/mcp/README.md',
      'https://github.com/semgrep/mcp/blob/02da156f27e064744709e2871b665610c7d8ce63/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'motherduck',
    name: 'MotherDuck',
    category: 'data',
    description: {
      en: 'Explore MotherDuck databases and run SQL on them.',
      ru: 'Базы MotherDuck и запросы SQL',
    },
    auth: 'oauth',
    url: 'https://api.motherduck.com/mcp',
    evidence: [
      'https://motherduck.com/docs/sql-reference/mcp/',
      'https://motherduck.com/docs/key-tasks/ai-and-motherduck/mcp-workflows/register-oauth-client/',
    ],
  },
  {
    ...REMOTE,
    id: 'apify-actors',
    name: 'Apify',
    category: 'ai',
    description: {
      en: 'Find and run ready-made scrapers and read their results.',
      ru: 'Готовые сборщики данных и их результаты',
    },
    auth: 'oauth',
    url: 'https://mcp.apify.com',
    evidence: [
      'https://github.com/apify/apify-mcp-server/blob/00be4834f251d02ea350776f2bb4f1514d9eee27/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'opik',
    name: 'Opik',
    category: 'devops',
    description: {
      en: 'Inspect language-model traces, record scores and save prompts.',
      ru: 'Трассировки, оценки и промпты моделей',
    },
    auth: 'oauth',
    url: 'https://www.comet.com/opik/api/v1/mcp',
    evidence: [
      'https://github.com/comet-ml/opik-mcp/blob/011bce857125e7ce8743f7137cb57f3ba9c8b7de/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'make',
    name: 'Make',
    category: 'productivity',
    description: {
      en: 'Run your Make automation scenarios.',
      ru: 'Запуск сценариев автоматизации Make',
    },
    auth: 'oauth',
    url: 'https://mcp.make.com',
    evidence: ['https://developers.make.com/mcp-server/connect-using-oauth'],
  },
  {
    ...REMOTE,
    id: 'search1api',
    name: 'Search1API',
    category: 'ai',
    description: {
      en: "Search the web and news, read pages and list a site's links.",
      ru: 'Поиск в интернете и новостях, чтение страниц',
    },
    auth: 'oauth',
    url: 'https://mcp.search1api.com/mcp',
    evidence: [
      'https://github.com/superagents-lab/search1api-mcp/blob/009c3ac81fba272ed18130112f5e4d70870bb378/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'logfire',
    name: 'Logfire',
    category: 'devops',
    description: {
      en: "Query your application's traces and metrics (US region).",
      ru: 'Трассировки и метрики приложения (регион США)',
    },
    auth: 'oauth',
    url: 'https://logfire-us.pydantic.dev/mcp',
    evidence: ['https://logfire.pydantic.dev/docs/how-to-guides/mcp-server'],
  },
  {
    ...REMOTE,
    id: 'lara-translate',
    name: 'Lara Translate',
    category: 'productivity',
    description: {
      en: 'Translate text with translation memories and glossaries.',
      ru: 'Перевод с памятью переводов и глоссариями',
    },
    auth: 'oauth',
    url: 'https://mcp-v2.laratranslate.com/v1',
    evidence: ['https://github.com/translated/lara-mcp'],
  },
  {
    ...REMOTE,
    id: 'circleci',
    name: 'CircleCI',
    category: 'devops',
    description: {
      en: 'Inspect CI runs, workflows and job logs.',
      ru: 'Сборки, процессы и журналы заданий CI',
    },
    auth: 'oauth',
    url: 'https://mcp.circleci.com/v1/mcp',
    evidence: ['https://circleci.com/docs/guides/toolkit/connecting-to-the-circleci-mcp-server/'],
  },
  {
    ...REMOTE,
    id: 'axiom',
    name: 'Axiom',
    category: 'devops',
    description: {
      en: 'Query logs and events and check monitors and dashboards.',
      ru: 'Журналы, события, мониторы и панели',
    },
    auth: 'oauth',
    url: 'https://mcp.axiom.co/mcp',
    evidence: [
      'https://github.com/axiomhq/docs/blob/01e259da9b5ca25386f12ef8941a0f97d82adfd8/console/intelligence/mcp-server.mdx',
    ],
  },
  {
    ...REMOTE,
    id: 'esignatures',
    name: 'eSignatures',
    category: 'productivity',
    description: {
      en: 'Draft contracts, send them for signing and manage templates.',
      ru: 'Договоры, их подписание и шаблоны',
    },
    auth: 'oauth',
    url: 'https://esignatures.com/mcp',
    oauthClient: 'metadata',
    evidence: [
      'https://github.com/esignaturescom/mcp-server-esignatures/blob/0a820c216f75750621d02041836094e871a271b2/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'scout-apm',
    name: 'Scout APM',
    category: 'devops',
    description: {
      en: 'Examine application errors, traces and slow queries.',
      ru: 'Ошибки, трассировки и медленные запросы',
    },
    auth: 'oauth',
    url: 'https://scoutapm.com/mcp',
    evidence: [
      'https://github.com/scoutapp/scout-mcp-local/blob/106db79975fb7baa3adbf5efd1990153948dcdf6/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'fibery',
    name: 'Fibery',
    category: 'productivity',
    description: {
      en: 'Find and update records in a Fibery workspace.',
      ru: 'Записи в рабочем пространстве Fibery',
    },
    auth: 'oauth',
    url: 'https://mcp.fibery.io/mcp',
    evidence: [
      'https://github.com/Fibery-inc/fibery-cursor-plugin/blob/817efbaede2191e3b652cf0db68f771f1a3f5574/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'aiven',
    name: 'Aiven',
    category: 'data',
    description: {
      en: 'Create and manage Aiven services such as PostgreSQL and Kafka.',
      ru: 'Сервисы Aiven: PostgreSQL, Kafka и другие',
    },
    auth: 'oauth',
    url: 'https://mcp.aiven.live/mcp',
    evidence: [
      'https://github.com/Aiven-Open/mcp-aiven/blob/026f588e5c6881fc40d97c2e11b06fad6f05e04d/server.json',
      'https://github.com/aiven/aiven-docs/blob/0492eb8e5b0e6f1874aa5216b9f61e83495139c0/docs/tools/mcp-server.md',
    ],
  },
  {
    ...REMOTE,
    id: 'raygun',
    name: 'Raygun',
    category: 'devops',
    description: {
      en: 'Investigate crashes, deployments and real-user performance.',
      ru: 'Сбои, выпуски и скорость у пользователей',
    },
    auth: 'oauth',
    url: 'https://api.raygun.com/v3/mcp',
    evidence: [
      'https://raygun.com/documentation/product-guides/raygun-mcp-server/',
      'https://raygun.com/mcp.md',
    ],
  },
  {
    ...REMOTE,
    id: 'browserbase',
    name: 'Browserbase',
    category: 'development',
    description: {
      en: 'Automate cloud browsers using your Browserbase API key.',
      ru: 'Автоматизация облачных браузеров',
    },
    auth: 'api-key',
    url: 'https://mcp.browserbase.com/mcp',
    apiKey: { placement: 'query', name: 'browserbaseApiKey' },
    evidence: [
      'https://docs.browserbase.com/integrations/mcp/setup.md',
      'https://docs.stagehand.dev/v2/integrations/mcp/setup.md',
    ],
  },
  {
    ...REMOTE,
    id: 'gitee',
    name: 'Gitee',
    category: 'development',
    description: {
      en: 'Manage Gitee repositories, issues and pull requests.',
      ru: 'Репозитории, задачи и запросы на слияние Gitee',
    },
    auth: 'api-key',
    url: 'https://api.gitee.com/mcp',
    apiKey: BEARER,
    evidence: [
      'https://raw.githubusercontent.com/oschina/mcp-gitee/2c585e26c36840c1cb67e7b6643f64791fa43a5e/docs/install/codex.md',
    ],
  },
  {
    ...REMOTE,
    id: 'oxylabs',
    name: 'Oxylabs AI Studio',
    category: 'ai',
    description: {
      en: 'Scrape, crawl and search websites and get structured data.',
      ru: 'Сбор структурированных данных с сайтов',
    },
    auth: 'api-key',
    url: 'https://mcp.oxylabs.io/mcp',
    apiKey: { placement: 'header', name: 'X-Oxylabs-AI-Studio-Api-Key' },
    evidence: [
      'https://github.com/oxylabs/oxylabs-mcp/blob/003ef80cc2f0eefa927437c06221a836e90c93a4/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'thirdweb',
    name: 'thirdweb',
    category: 'development',
    description: {
      en: 'Manage blockchain wallets, contracts and transactions.',
      ru: 'Кошельки, контракты и транзакции в блокчейне',
    },
    auth: 'api-key',
    url: 'https://api.thirdweb.com/mcp',
    apiKey: { placement: 'query', name: 'secretKey' },
    evidence: [
      'https://github.com/thirdweb-dev/js/blob/0248426a489b81ea0a2e5baeeb489a3f6297867c/apps/portal/src/app/ai/mcp/page.mdx',
    ],
  },
  {
    ...REMOTE,
    id: 'github',
    name: 'GitHub',
    category: 'development',
    description: {
      en: 'Manage GitHub repositories, issues, pull requests, and Actions with a personal access token.',
      ru: 'Репозитории, задачи и Actions по личному токену',
    },
    auth: 'api-key',
    url: 'https://api.githubcopilot.com/mcp/',
    apiKey: BEARER,
    evidence: [
      'https://github.com/github/github-mcp-server/blob/0041770b138b56218f9e25fcf096f862d1e79287/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'context7',
    name: 'Context7',
    category: 'development',
    description: {
      en: 'Look up current documentation and code examples for libraries.',
      ru: 'Свежая документация и примеры для библиотек',
    },
    auth: 'api-key',
    url: 'https://mcp.context7.com/mcp',
    apiKey: { ...BEARER, aliases: ['CONTEXT7_API_KEY'] },
    evidence: [
      'https://github.com/upstash/context7/blob/00a55f1364a88de287990327d3ca45a4007123e7/docs/resources/all-clients.mdx',
      'https://github.com/upstash/context7/blob/072fa09cfcb65fd4802ab8474a02eb9e275e42fd/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'anysearch',
    name: 'AnySearch',
    category: 'ai',
    description: {
      en: 'Search and extract web pages. An optional API key increases anonymous rate limits.',
      ru: 'Веб-поиск и извлечение страниц; ключ необязателен',
    },
    auth: 'api-key',
    url: 'https://api.anysearch.com/mcp',
    apiKey: { ...BEARER, optional: true },
    evidence: [
      'https://github.com/anysearch-ai/anysearch-mcp-server/blob/1c960e3d71eaf714f6742f4cb42938fface08704/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'worldmonitor',
    name: 'World Monitor',
    category: 'data',
    description: {
      en: 'Get live data on markets, conflicts, shipping and country risk.',
      ru: 'Рынки, конфликты, перевозки и риски стран',
    },
    auth: 'api-key',
    url: 'https://worldmonitor.app/mcp',
    apiKey: { placement: 'header', name: 'X-WorldMonitor-Key' },
    evidence: [
      'https://github.com/koala73/worldmonitor/blob/1692fff7c9d051198e8772fcd57afd14d3db2ec4/docs/mcp-quickstart.mdx',
      'https://github.com/koala73/worldmonitor/blob/05836492d513d45f147ef788fcf19b237a7bb71a/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'mem0',
    name: 'Mem0',
    category: 'productivity',
    description: {
      en: 'Save, search and edit long-term memories kept in Mem0.',
      ru: 'Долгая память в сервисе Mem0',
    },
    auth: 'oauth',
    url: 'https://mcp.mem0.ai/mcp',
    evidence: [
      'https://github.com/mem0ai/mem0/blob/04e78cc469673511380fcc10ad36b8e281da9028/docs/platform/mem0-mcp.mdx',
    ],
  },
  {
    ...REMOTE,
    id: 'tradingview',
    name: 'TradingMCP',
    category: 'finance',
    description: {
      en: 'Screen markets, run technical analysis and backtest strategies.',
      ru: 'Отбор бумаг, теханализ и проверка стратегий',
    },
    auth: 'oauth',
    url: 'https://mcp.cryptosieve.com/mcp',
    evidence: [
      'https://github.com/atilaahmettaner/tradingview-mcp/blob/50ce4fbdb68f8659cd65a536673c8b2c20fc699c/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'datalayer',
    name: 'Datalayer Jupyter',
    category: 'development',
    description: {
      en: 'Edit and run Jupyter notebooks hosted on Datalayer.',
      ru: 'Блокноты Jupyter в Datalayer',
    },
    auth: 'oauth',
    url: 'https://mcp.datalayer.run/mcp',
    evidence: ['https://jupyter-mcp-server.datalayer.tech/hosted/'],
  },
  {
    ...REMOTE,
    id: 'finance-toolkit',
    name: 'FinanceToolkit',
    category: 'finance',
    description: {
      en: 'Calculate financial ratios and metrics from company statements.',
      ru: 'Финансовые показатели по отчётности компаний',
    },
    auth: 'oauth',
    url: 'https://financetoolkit.jeroenbouma.com/mcp',
    evidence: [
      'https://github.com/JerBouma/FinanceToolkit/blob/11bcdcbbbc21d958c386d41eaf68d7bce1468f21/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'meigen',
    name: 'MeiGen',
    category: 'design',
    description: {
      en: 'Browse prompt ideas and generate images and videos.',
      ru: 'Идеи промптов, создание картинок и видео',
    },
    auth: 'oauth',
    url: 'https://www.meigen.ai/api/mcp',
    evidence: [
      'https://github.com/jau123/MeiGen-AI-Design-MCP/blob/09ae91d3c5dffe70f9cf3c21fd91e7e9a579e70e/SETUP.md',
    ],
  },
  {
    ...REMOTE,
    id: 'letsfg',
    name: 'LetsFG',
    category: 'productivity',
    description: {
      en: 'Search for flights and hotels and book them. The sign-in also saves a payment card.',
      ru: 'Билеты и отели; при входе сохраняется карта',
    },
    auth: 'oauth',
    url: 'https://letsfg.co/developers/api/mcp',
    evidence: [
      'https://github.com/LetsFG/LetsFG/blob/16ee1f299fb1826bd2c25aa5e9228df8b8196f69/server.json',
      'https://github.com/LetsFG/LetsFG/blob/029c36152b5df198e8b4893a4fd1da5c91741740/sdk/mcp/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'keeper',
    name: 'Keeper.sh',
    category: 'productivity',
    description: {
      en: 'View and manage calendars synced from Google, Outlook, iCloud and others.',
      ru: 'Календари Google, Outlook, iCloud и других',
    },
    auth: 'oauth',
    url: 'https://www.keeper.sh/mcp',
    evidence: [
      'https://github.com/ridafkih/keeper.sh/blob/2a00722f95579d9635bf0519d46298e2374b14ad/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'solana-vybe',
    name: 'Vybe Network',
    category: 'finance',
    description: {
      en: 'Look up Solana wallets, tokens, trades and markets.',
      ru: 'Кошельки, токены и сделки Solana',
    },
    auth: 'oauth',
    url: 'https://mcp.vybenetwork.xyz/mcp',
    evidence: [
      'https://raw.githubusercontent.com/vybenetwork/solana-mcp-vybe/main/README.md',
      'https://github.com/mcp/vybenetwork/vybe-solana-api',
    ],
  },
  {
    ...REMOTE,
    id: 'atlassian',
    name: 'Atlassian Rovo',
    category: 'productivity',
    description: {
      en: 'Search and update Jira work items and Confluence pages.',
      ru: 'Задачи Jira и страницы Confluence',
    },
    auth: 'oauth',
    url: 'https://mcp.atlassian.com/v2/mcp',
    evidence: [
      'https://github.com/atlassian/atlassian-mcp-server/blob/074e2813437a37c6896af51fae327a12be83beb0/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'excalidraw',
    name: 'Excalidraw',
    category: 'design',
    description: {
      en: 'Draw diagrams in a hand-sketched style.',
      ru: 'Схемы, будто нарисованные от руки',
    },
    auth: 'none',
    url: 'https://mcp.excalidraw.com/mcp',
    evidence: [
      'https://github.com/excalidraw/excalidraw-mcp/blob/2223ccde6af77de25ff5d0b3f5cc00833627052c/README.md',
      'https://github.com/excalidraw/excalidraw-mcp/blob/15986d95e466876676fa71ff3666e3277b6813f8/vercel.json',
    ],
  },
  {
    ...REMOTE,
    id: 'gitdiagram',
    name: 'GitDiagram',
    category: 'development',
    description: {
      en: 'Draw and explain the architecture of public GitHub repositories.',
      ru: 'Схемы устройства открытых репозиториев GitHub',
    },
    auth: 'none',
    url: 'https://gitdiagram.com/mcp',
    evidence: [
      'https://github.com/ahmedkhaleel2004/gitdiagram/blob/f40001cc4216f584737ca4ba3d121a71888f9b27/server.json',
    ],
  },
  {
    ...REMOTE,
    id: 'data-gouv-fr',
    name: 'data.gouv.fr',
    category: 'data',
    description: {
      en: "Search and query France's public open data sets.",
      ru: 'Открытые данные Франции',
    },
    auth: 'none',
    url: 'https://mcp.data.gouv.fr/mcp',
    evidence: [
      'https://github.com/datagouv/datagouv-mcp/blob/0128a98bb43d0ca1f65df3f838c0907ee790e88e/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'microsoft-learn',
    name: 'Microsoft Learn',
    category: 'development',
    description: {
      en: "Search Microsoft's official technical documentation.",
      ru: 'Официальная документация Microsoft',
    },
    auth: 'none',
    url: 'https://learn.microsoft.com/api/mcp',
    evidence: [
      'https://github.com/MicrosoftDocs/mcp/blob/02139046f0fc49f54473ffde5ad08cd65e943804/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'flint-chart',
    name: 'Flint Chart',
    category: 'design',
    description: {
      en: 'Turn data into themed, interactive charts.',
      ru: 'Интерактивные графики по вашим данным',
    },
    auth: 'none',
    url: 'https://flint.data-formulator.ai/mcp',
    evidence: [
      'https://github.com/microsoft/flint-chart/blob/024d9423e87f8ef7a384419b0e968b80b73793e4/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'shipswift',
    name: 'ShipSwift',
    category: 'development',
    description: {
      en: 'Find ready-made SwiftUI components and implementation recipes.',
      ru: 'Готовые компоненты SwiftUI и рецепты',
    },
    auth: 'none',
    url: 'https://api.shipswift.app/mcp',
    evidence: [
      'https://github.com/signerlabs/ShipSwift/blob/00fc33602c3e77ddc7273eb69ba5a5c740665695/README.md',
    ],
  },
  {
    ...REMOTE,
    id: 'openapi-search',
    name: 'OpenAPI Search',
    category: 'development',
    description: {
      en: 'Find public OpenAPI descriptions and explain their operations.',
      ru: 'Поиск описаний OpenAPI и их операций',
    },
    auth: 'none',
    url: 'https://openapi-mcp.openapisearch.com/mcp',
    evidence: ['https://github.com/janwilmake/openapi-mcp-server'],
  },
];
