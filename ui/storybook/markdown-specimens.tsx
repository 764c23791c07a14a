import { Markdown } from '../markdown/markdown.tsx';
import { markdownSamples } from './markdown-samples.ts';
import { Section, Specimen } from './specimen.tsx';

export function MarkdownSpecimens({ language }: { readonly language: 'en' | 'ru' }) {
  const texts = markdownSamples[language];
  return (
    <Section title={texts.title}>
      <Specimen name="Markdown, document" stacked>
        <Markdown document source={texts.document} />
      </Specimen>
      <Specimen name="Markdown, windowed" stacked>
        <Markdown windowed source={texts.answer} />
      </Specimen>
    </Section>
  );
}
