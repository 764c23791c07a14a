import { useT } from '../../app/use-t.ts';

/** Shows on one command how what is typed gets into what is saved. */
export function CommandExample() {
  const t = useT();
  const [before, after] = t('commands.exampleTemplateText').split('{args}');
  return (
    <section className="command-example" aria-label={t('commands.how')}>
      <h4>{t('commands.how')}</h4>
      <ol>
        <li>{t('commands.step1')}</li>
        <li>{t('commands.step2')}</li>
        <li>{t('commands.step3')}</li>
      </ol>
      <dl>
        <dt>{t('commands.exampleTemplate')}</dt>
        <dd>
          {before}
          <mark>{t('commands.insert.all')}</mark>
          {after}
        </dd>
        <dt>{t('commands.exampleTyped')}</dt>
        <dd>
          <code>{t('commands.exampleTypedText')}</code>
        </dd>
        <dt>{t('commands.exampleSent')}</dt>
        <dd>{t('commands.exampleSentText')}</dd>
      </dl>
    </section>
  );
}
