import { Button } from '../kit/button.tsx';
import { Chip } from '../kit/chip.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import type { SampleTexts } from './sample-texts.ts';
import { Section, Specimen } from './specimen.tsx';

export function ButtonSpecimens({ texts }: { readonly texts: SampleTexts }) {
  return (
    <Section title={texts.buttons}>
      <Specimen name="Button">
        <Button variant="primary">{texts.save}</Button>
        <Button>{texts.cancel}</Button>
        <Button variant="ghost">{texts.open}</Button>
        <Button variant="danger">{texts.remove}</Button>
        <Button variant="text">{texts.learnMore}</Button>
      </Specimen>
      <Specimen name="icon, iconRight">
        <Button variant="primary" icon="plus">
          {texts.newTask}
        </Button>
        <Button icon="folder">{texts.open}</Button>
        <Button variant="ghost" icon="settings">
          {texts.settings}
        </Button>
        <Button variant="danger" icon="trash">
          {texts.remove}
        </Button>
        <Button variant="text" iconRight="externalLink">
          {texts.learnMore}
        </Button>
      </Specimen>
      <Specimen name="busy">
        <Button variant="primary" busy icon="plus">
          {texts.newTask}
        </Button>
        <Button busy icon="folder" iconRight="chevronDown">
          {texts.open}
        </Button>
        <Button variant="ghost" busy>
          {texts.settings}
        </Button>
        <Button variant="danger" busy>
          {texts.remove}
        </Button>
      </Specimen>
      <Specimen name="disabled">
        <Button variant="primary" disabled>
          {texts.save}
        </Button>
        <Button disabled icon="folder">
          {texts.open}
        </Button>
        <Button variant="ghost" disabled>
          {texts.settings}
        </Button>
        <Button variant="danger" disabled>
          {texts.remove}
        </Button>
        <Button variant="text" disabled>
          {texts.learnMore}
        </Button>
      </Specimen>
      <Specimen name="size">
        <Button size="sm" icon="refresh">
          {texts.retry}
        </Button>
        <Button icon="refresh">{texts.retry}</Button>
        <Button size="lg" icon="refresh">
          {texts.retry}
        </Button>
      </Specimen>
      <Specimen name="wide">
        <div className="storybook-narrow">
          <Button variant="primary" wide size="lg">
            {texts.saveChanges}
          </Button>
        </div>
        <div className="storybook-narrow">
          <Button wide icon="folderOpen">
            {texts.saveChanges}
          </Button>
        </div>
      </Specimen>
      <Specimen name="IconButton">
        <IconButton icon="x" size="xs" label={texts.close} />
        <IconButton icon="search" size="sm" label={texts.search} />
        <IconButton icon="settings" label={texts.settings} />
        <IconButton icon="sidebar" label={texts.open} active />
        <IconButton icon="panelRight" label={texts.open} active={false} />
        <IconButton icon="trash" label={texts.remove} disabled />
      </Specimen>
      <Specimen name="Chip">
        <Chip icon="cpu">{texts.model}</Chip>
        <Chip icon="folder">{texts.folder}</Chip>
        <Chip icon="shieldCheck" on>
          {texts.careful}
        </Chip>
        <Chip icon="coins" tone="warn" caret={false}>
          18 ₽
        </Chip>
        <Chip icon="wifiOff" tone="err">
          {texts.failed}
        </Chip>
        <Chip icon="zap" disabled>
          {texts.speed}
        </Chip>
      </Specimen>
    </Section>
  );
}
