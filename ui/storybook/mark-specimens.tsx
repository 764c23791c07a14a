import { Icon, StarIcon } from '../kit/icon.tsx';
import { ICON_PATHS, type IconName } from '../kit/icon-paths.ts';
import { Kbd } from '../kit/kbd.tsx';
import { Logo } from '../kit/logo.tsx';
import { Badge, Dot, StatusIcon } from '../kit/status-marks.tsx';
import type { SampleTexts } from './sample-texts.ts';
import { Section, Specimen } from './specimen.tsx';

const TYPE_ROLES = [
  'display',
  'title',
  'heading',
  'reading',
  'strong',
  'label',
  'body',
  'caption',
  'code',
];
const SURFACES = ['canvas', 'surface', 'card', 'surface-alt', 'groove', 'raised'];
const SOFT_GROUNDS = ['accent', 'success', 'warning', 'error', 'lavender'];

export function TypeSpecimens({ texts }: { readonly texts: SampleTexts }) {
  return (
    <Section title={texts.type}>
      {TYPE_ROLES.map(role => (
        <Specimen key={role} name={`--type-${role}`}>
          <span style={{ font: `var(--type-${role})` }}>{texts.body}</span>
        </Specimen>
      ))}
      <Specimen name="surfaces">
        {SURFACES.map(name => (
          <span key={name} className="swatch" style={{ background: `var(--${name})` }}>
            {name}
          </span>
        ))}
      </Specimen>
      <Specimen name="-soft, -ink">
        {SOFT_GROUNDS.map(name => (
          <span
            key={name}
            className="swatch"
            style={{ background: `var(--${name}-soft)`, color: `var(--${name}-ink)` }}
          >
            {name}
          </span>
        ))}
      </Specimen>
    </Section>
  );
}

export function MarkSpecimens({ texts }: { readonly texts: SampleTexts }) {
  return (
    <Section title={texts.marks}>
      <Specimen name="Badge">
        <Badge>{texts.stopped}</Badge>
        <Badge tone="info">{texts.newOne}</Badge>
        <Badge tone="ok">{texts.done}</Badge>
        <Badge tone="warn">{texts.waiting}</Badge>
        <Badge tone="err">{texts.failed}</Badge>
        <Badge tone="accent" icon="sparkles">
          {texts.recommended}
        </Badge>
        <Badge icon="lock">{texts.careful}</Badge>
      </Specimen>
      <Specimen name="StatusIcon">
        <StatusIcon icon="circle" tone="info" label={texts.working} />
        <StatusIcon icon="hand" tone="warn" label={texts.waiting} />
        <StatusIcon icon="alertCircle" tone="err" label={texts.failed} />
        <StatusIcon icon="circleCheck" tone="ok" label={texts.done} />
        <StatusIcon icon="stop" tone="neutral" label={texts.stopped} />
      </Specimen>
      <Specimen name="Dot">
        <Dot tone="neutral" />
        <Dot tone="info" pulse />
        <Dot tone="ok" />
        <Dot tone="warn" />
        <Dot tone="err" />
      </Specimen>
      <Specimen name="Logo">
        <Logo size="sm" />
        <Logo />
        <Logo size="lg" />
      </Specimen>
      <Specimen name="StarIcon, Kbd">
        <Icon name="star" />
        <StarIcon />
        <span className="storybook-keys">
          <Kbd>Ctrl</Kbd>+<Kbd>Enter</Kbd>
        </span>
        <span className="storybook-keys">
          <Kbd>⌘</Kbd>
          <Kbd>K</Kbd>
        </span>
      </Specimen>
    </Section>
  );
}

export function IconSpecimens({ texts }: { readonly texts: SampleTexts }) {
  return (
    <Section title={texts.icons}>
      <ul className="storybook-icons">
        {(Object.keys(ICON_PATHS) as IconName[]).map(name => (
          <li key={name}>
            <Icon name={name} size={20} />
            {name}
          </li>
        ))}
      </ul>
    </Section>
  );
}
