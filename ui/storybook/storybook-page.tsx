import { use, useSyncExternalStore } from 'react';
import { AppProvider } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { SegmentedControl } from '../kit/segmented-control.tsx';
import { ButtonSpecimens } from './button-specimens.tsx';
import { FeedbackSpecimens } from './feedback-specimens.tsx';
import { FieldSpecimens } from './field-specimens.tsx';
import { IconSpecimens, MarkSpecimens, TypeSpecimens } from './mark-specimens.tsx';
import { MarkdownSpecimens } from './markdown-specimens.tsx';
import { OverlaySpecimens } from './overlay-specimens.tsx';
import { createSampleApp } from './sample-app.ts';
import { sampleTexts } from './sample-texts.ts';
import './storybook-page.css';

const sampleApp = createSampleApp(document.documentElement.lang === 'en' ? 'en' : 'ru');

/** Every control in every state: the page on which the look is judged. */
export default function StorybookPage() {
  return (
    <AppProvider value={{ app: use(sampleApp) }}>
      <Specimens />
    </AppProvider>
  );
}

function Specimens() {
  const t = useT();
  const texts = sampleTexts[t.language];
  const [theme, setTheme] = useDocumentChoice('theme', 'light');
  const [density, setDensity] = useDocumentChoice('density', 'comfortable');
  return (
    <main className="storybook">
      <header className="storybook-head">
        <div>
          <h1>{t('storybook.title')}</h1>
          <p>{t('storybook.hint')}</p>
        </div>
        <SegmentedControl
          label={t('storybook.theme')}
          value={theme}
          onChange={setTheme}
          options={[
            { value: 'light', label: texts.light },
            { value: 'dark', label: texts.dark },
          ]}
        />
        <SegmentedControl
          label={texts.density}
          value={density}
          onChange={setDensity}
          options={[
            { value: 'comfortable', label: texts.comfortable },
            { value: 'compact', label: texts.compact },
          ]}
        />
      </header>
      <ButtonSpecimens texts={texts} />
      <FieldSpecimens texts={texts} />
      <OverlaySpecimens texts={texts} />
      <FeedbackSpecimens texts={texts} />
      <MarkdownSpecimens language={t.language} />
      <MarkSpecimens texts={texts} />
      <TypeSpecimens texts={texts} />
      <IconSpecimens texts={texts} />
    </main>
  );
}

/** The appearance belongs to the settings; this page only tries another one while it is shown. */
function useDocumentChoice(attribute: 'theme' | 'density', initial: string) {
  const { dataset } = document.documentElement;
  const chosen = useSyncExternalStore(onAppearanceChange, () => dataset[attribute] ?? initial);
  const choose = (next: string) => {
    dataset[attribute] = next;
  };
  return [chosen, choose] as const;
}

function onAppearanceChange(changed: () => void): () => void {
  const changes = new MutationObserver(changed);
  changes.observe(document.documentElement, { attributes: true });
  return () => changes.disconnect();
}
