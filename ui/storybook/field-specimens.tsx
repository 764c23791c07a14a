import { useState } from 'react';
import { ConfirmCheckbox } from '../kit/confirm-checkbox.tsx';
import { OptionCard } from '../kit/option-card.tsx';
import { SegmentedControl } from '../kit/segmented-control.tsx';
import { Select } from '../kit/select.tsx';
import { Badge } from '../kit/status-marks.tsx';
import { Switch } from '../kit/switch.tsx';
import { TextField } from '../kit/text-field.tsx';
import { ResizablePanel } from './resizable-panel.tsx';
import type { SampleTexts } from './sample-texts.ts';
import { Section, Specimen } from './specimen.tsx';

export function FieldSpecimens({ texts }: { readonly texts: SampleTexts }) {
  const [notify, setNotify] = useState(true);
  const [mode, setMode] = useState<'careful' | 'free'>('careful');
  const [span, setSpan] = useState<'day' | 'week' | 'month'>('week');
  const [agreed, setAgreed] = useState(true);
  const spans = [
    { value: 'day', label: texts.day },
    { value: 'week', label: texts.week },
    { value: 'month', label: texts.month },
  ] as const;
  const modes = [
    { value: 'careful', label: texts.careful, icon: 'shieldCheck', hint: texts.carefulHint },
    { value: 'free', label: texts.free, icon: 'zap', hint: texts.freeHint },
  ] as const;
  return (
    <Section title={texts.fields}>
      <Specimen name="TextField">
        <div className="storybook-field">
          <TextField label={texts.name} hint={texts.nameHint} defaultValue={texts.nameValue} />
        </div>
        <div className="storybook-field">
          <TextField label={texts.name} error={texts.nameError} defaultValue={texts.nameValue} />
        </div>
        <div className="storybook-field">
          <TextField icon="search" aria-label={texts.search} placeholder={texts.search} />
        </div>
        <div className="storybook-field">
          <TextField aria-label={texts.name} disabled defaultValue={texts.nameValue} />
        </div>
      </Specimen>
      <Specimen name="Select">
        <div className="storybook-field">
          <Select
            visibleLabel
            label={texts.speed}
            value={mode}
            options={modes}
            onChange={setMode}
          />
        </div>
        <div className="storybook-field">
          <Select
            visibleLabel
            disabled
            label={texts.day}
            value={null}
            options={spans}
            onChange={setSpan}
          />
        </div>
      </Specimen>
      <Specimen name="SegmentedControl">
        <SegmentedControl label={texts.day} options={spans} value={span} onChange={setSpan} />
        <SegmentedControl
          mode="toggle"
          label={texts.week}
          options={spans.map(option => ({ ...option, disabled: option.value === 'month' }))}
          value={span}
          onChange={setSpan}
        />
        <SegmentedControl
          disabled
          label={texts.month}
          options={spans}
          value={span}
          onChange={setSpan}
        />
      </Specimen>
      <Specimen name="OptionCard" stacked>
        <div role="radiogroup" aria-label={texts.speed} className="specimen-stack">
          <OptionCard
            icon="shieldCheck"
            title={texts.careful}
            desc={texts.carefulHint}
            badge={<Badge tone="accent">{texts.recommended}</Badge>}
            on={mode === 'careful'}
            onClick={() => setMode('careful')}
          />
          <OptionCard
            icon="zap"
            title={texts.free}
            desc={texts.freeHint}
            on={mode === 'free'}
            onClick={() => setMode('free')}
          />
          <OptionCard icon="server" title={texts.offline} on={false} disabled onClick={() => {}} />
        </div>
      </Specimen>
      <Specimen name="Switch" stacked>
        <Switch
          label={texts.notify}
          description={texts.notifyHint}
          checked={notify}
          onChange={setNotify}
        />
        <Switch label={texts.notify} checked={!notify} onChange={next => setNotify(!next)} />
        <Switch label={texts.notify} checked disabled onChange={setNotify} />
        <Switch label={texts.notify} checked={false} disabled onChange={setNotify} />
      </Specimen>
      <Specimen name="ConfirmCheckbox" stacked>
        <ConfirmCheckbox checked={agreed} onChange={setAgreed}>
          {texts.agree}
        </ConfirmCheckbox>
        <ConfirmCheckbox checked={!agreed} onChange={next => setAgreed(!next)}>
          {texts.agree}
        </ConfirmCheckbox>
        <ConfirmCheckbox checked disabled>
          {texts.agree}
        </ConfirmCheckbox>
      </Specimen>
      <Specimen name="useResizeHandle" stacked>
        <ResizablePanel label={texts.resize} text={texts.body} />
      </Specimen>
    </Section>
  );
}
