/** The inbox of decisions that tasks wait for. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const DECISIONS_TEXTS = areaTexts({
  'decisions.title': { ru: 'Решения', en: 'Decisions' },
  'decisions.waitingNow': { ru: 'вас ждут агенты', en: 'of agents waiting for you now' },
  'decisions.today': { ru: 'сегодня {time}', en: 'today {time}' },
  'decisions.stats': { ru: 'Статистика', en: 'Statistics' },
  'decisions.statsHide': { ru: 'Скрыть статистику', en: 'Hide statistics' },
  'decisions.left': { ru: 'Ждут решения: {count}', en: 'Waiting for a decision: {count}' },
  'decisions.jump': { ru: 'Перейти к решению «{title}»', en: 'Go to the decision “{title}”' },
  'decisions.done': { ru: 'Всё решено', en: 'Everything is decided' },
  'decisions.doneHint': {
    ru: 'Новые вопросы агентов появятся здесь.',
    en: 'New questions from agents appear here.',
  },
  'decisions.week': { ru: 'Ожидание за последние 7 дней', en: 'Waiting over the last 7 days' },
  'decisions.weekChart': { ru: 'Ожидание по дням: {days}', en: 'Waiting by day: {days}' },
  'decisions.avgAnswer': { ru: 'Среднее время до ответа', en: 'Average time to answer' },
  'decisions.slowest': { ru: 'Дольше всего ждут', en: 'Waiting longest' },
  'decisions.byAgents': { ru: 'Сегодня решили агенты', en: 'Decided by agents today' },
  'decisions.byAgentsValue': { ru: '{agents} из {total}', en: '{agents} of {total}' },
  'decisions.none': { ru: '—', en: '—' },
  'decisions.subagent': { ru: 'субагент «{name}»', en: 'subagent “{name}”' },
  'decisions.blocksTask': { ru: 'задача стоит {time}', en: 'task stopped for {time}' },
  'decisions.blocksSubagent': {
    ru: 'ждёт {time}, остальные работают',
    en: 'waiting {time}, the rest keep working',
  },
  'decisions.openChat': { ru: 'Открыть чат', en: 'Open chat' },
  'decisions.recommended': { ru: 'рекомендуется', en: 'recommended' },
  'decisions.ownAnswer': { ru: 'Напишите свой ответ', en: 'Write your own answer' },
  'decisions.ownAnswerLabel': { ru: 'Свой ответ', en: 'Your own answer' },
  'decisions.send': { ru: 'Ответить', en: 'Answer' },
  'decisions.dismiss': { ru: 'Пропустить', en: 'Skip' },
  'decisions.shortcuts': {
    ru: 'Клавиши 1–{count} выбирают вариант',
    en: 'Keys 1–{count} pick an option',
  },
  'decisions.onlyYou': {
    ru: 'Действие на вашем компьютере — решаете только вы',
    en: 'An action on your computer — only you decide',
  },
  'decisions.serverOffline': {
    ru: 'Ответить можно будет, когда сервер снова подключится.',
    en: 'You can respond once the server reconnects.',
  },
  'decisions.delegate': { ru: 'Передать агенту {name}', en: 'Hand to agent {name}' },
  'decisions.delegateOther': { ru: 'Выбрать другого агента', en: 'Choose another agent' },
  'decisions.delegateMenu': { ru: 'Кому передать вопрос', en: 'Who to hand the question to' },
  'decisions.usual': { ru: 'обычно решает', en: 'usually decides' },
  'decisions.taskModel': { ru: 'модель задачи', en: 'the task’s model' },
  'decisions.always': {
    ru: 'Всегда передавать вопросы проекта «{project}»',
    en: 'Always hand over questions of the project “{project}”',
  },
  'decisions.alwaysNoProject': {
    ru: 'Всегда передавать вопросы задач без проекта',
    en: 'Always hand over questions of tasks without a project',
  },
  'decisions.alwaysNow': {
    ru: 'По вашему правилу отвечает агент «{name}»',
    en: 'By your rule, the agent “{name}” answers',
  },
  'decisions.alwaysOff': { ru: 'Отменить правило', en: 'Remove the rule' },
  'decisions.addAgent': {
    ru: 'Создать агента, который ответит за вас',
    en: 'Create an agent that answers for you',
  },
  'decisions.setupAgents': { ru: 'Настроить агентов', en: 'Set up agents' },
  'decisions.remoteRuleInactive': {
    ru: 'Для этого проекта на сервере правило не действует: на вопросы отвечаете вы.',
    en: 'The rule does not apply to this server project: you answer the questions yourself.',
  },
  'decisions.thinking': {
    ru: 'Агент «{name}» думает над ответом',
    en: 'The agent “{name}” is working on the answer',
  },
  'decisions.unsure': {
    ru: 'Агент «{name}» не уверен и оставил решение за вами',
    en: '“{name}” is not sure and left the decision to you',
  },
  'decisions.advice': {
    ru: 'Агент ответил бы так: {answer}',
    en: 'The agent would answer: {answer}',
  },
  'decisions.failed': {
    ru: 'Агент «{name}» не смог ответить',
    en: 'The agent “{name}” could not answer',
  },
  'decisions.failedHint': {
    ru: 'Ответьте сами или выберите другого агента.',
    en: 'Answer yourself or choose another agent.',
  },
  'decisions.otherComputers': { ru: 'На других компьютерах', en: 'On other computers' },
  'decisions.decidedByAgents': { ru: 'Сегодня решили агенты', en: 'Decided by agents today' },
  'decisions.decidedByAgentsLink': {
    ru: 'Сегодня решили агенты: {count}',
    en: 'Decided by agents today: {count}',
  },
  'decisions.decidedByAgentsHide': {
    ru: 'Скрыть решения агентов',
    en: 'Hide the agents’ decisions',
  },
  'decisions.agentName': { ru: 'решил агент «{name}»', en: 'decided by the agent “{name}”' },
  'decisions.minutes': { ru: '{count} мин', en: '{count} min' },
  'decisions.hours': { ru: '{h} ч {m} мин', en: '{h} h {m} min' },
  'decisions.error.settled': {
    ru: 'На вопрос уже ответили.',
    en: 'The question is already answered.',
  },
  'decisions.error.userOnly': {
    ru: 'Разрешить действие можете только вы.',
    en: 'Only the user may allow an action.',
  },
  'decisions.error.agentMissing': {
    ru: 'Выбранного агента больше нет.',
    en: 'The chosen agent no longer exists.',
  },
  'decisions.error.delegationInProgress': {
    ru: 'Над этим вопросом уже работает другой агент.',
    en: 'Another agent is already working on this question.',
  },
  'decisions.error.modelSignIn': {
    ru: 'Войдите в аккаунт: без этого агент не сможет ответить.',
    en: 'Sign in first: the agent needs your account to answer.',
  },
  'decisions.error.remoteDelegation': {
    ru: 'Вопросы серверных задач нельзя передать агенту: ответьте на них сами.',
    en: 'Questions of server tasks cannot be handed to an agent: answer them yourself.',
  },
  'decisions.slowest.question': { ru: 'вопросы', en: 'questions' },
  'decisions.slowest.permission': { ru: 'запросы разрешений', en: 'permission requests' },
  'decisions.held.answer': { ru: '«{chat}»: {answer}', en: '“{chat}”: {answer}' },
  'decisions.held.allow': { ru: '«{chat}»: действие разрешено', en: '“{chat}”: action allowed' },
  'decisions.held.reject': { ru: '«{chat}»: действие отклонено', en: '“{chat}”: action denied' },
  'decisions.held.dismiss': { ru: '«{chat}»: вопрос пропущен', en: '“{chat}”: question skipped' },
  'decisions.held.undo': { ru: 'Отменить', en: 'Undo' },
});
