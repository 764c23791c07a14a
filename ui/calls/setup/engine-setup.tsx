/** Asks once where calls are transcribed, before the first one is recorded. */
import { coresText } from '../../../src/application/calls/call-texts.ts';
import { formatRoubles } from '../../../src/application/texts/formats.ts';
import { uiLocale } from '../../../src/application/texts/language-forms.ts';
import type { HardwareVerdict } from '../../../src/domain/calls/local-engine.ts';
import type { TranscriptionSnapshot } from '../../../src/domain/calls/transcription-state.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import { OptionGroup } from '../../tasks/option-group.tsx';
import { useErrorToast } from '../use-error-toast.ts';
import './engine-setup.css';

export function EngineSetup({ snapshot }: { readonly snapshot: TranscriptionSnapshot }) {
  const t = useT();
  const { transcription } = useApp();
  const { engine, models, server, hardware } = snapshot;
  const complete = useAction({ exclusive: true, onError: useErrorToast() });
  const detects = useCapabilities().transcription?.detectsCalls !== false;
  const price = server?.pricePerMinute ?? null;
  return (
    <div className="engine-setup">
      <div>
        <h2>{t('transcription.setup.title')}</h2>
        <p className="engine-setup-lead">{t('transcription.setup.lead')}</p>
      </div>
      <section>
        <h3>{t('transcription.setup.where')}</h3>
        <OptionGroup
          label={t('transcription.setup.where')}
          value={engine}
          options={[
            {
              value: 'local',
              icon: 'laptop',
              title: t('transcription.engine.localTitle'),
              desc: t('transcription.engine.localText'),
              disabled: models.status === 'unavailable',
            },
            {
              value: 'server',
              icon: 'cloud',
              title: t('transcription.engine.serverTitle'),
              desc:
                price === null
                  ? t('transcription.engine.serverText')
                  : t('transcription.engine.serverPrice', {
                      price: formatRoubles(price, t.language),
                    }),
              disabled: !server,
              badge: !server && <Badge>{t('transcription.soon')}</Badge>,
            },
          ]}
          onChoose={chosen => {
            if (chosen !== engine) void transcription.setEngine(chosen);
          }}
        />
      </section>
      {hardware?.level === 'weak' && engine === 'local' && (
        <WeakHardware hardware={hardware} hasServer={server !== null} />
      )}
      {detects && <Callout>{t('transcription.consent')}</Callout>}
      <Button
        variant="primary"
        size="lg"
        busy={complete.busy}
        onClick={() => void complete.run(() => transcription.completeSetup())}
      >
        {t('transcription.setup.done')}
      </Button>
    </div>
  );
}

interface WeakHardwareProps {
  readonly hardware: HardwareVerdict;
  readonly hasServer: boolean;
}

function WeakHardware({ hardware, hasServer }: WeakHardwareProps) {
  const t = useT();
  const { transcription } = useApp();
  const isBrowser = useCapabilities().transcription?.capture === 'browser';
  const { memoryGb, cores, rtf } = hardware;
  const minutes = rtf?.toLocaleString(uiLocale(t.language), { maximumFractionDigits: 1 });
  const facts = [
    t('transcription.hw.memory', { gb: memoryGb }),
    coresText(t, cores),
    minutes !== undefined && t('transcription.hw.speed', { minutes }),
  ];
  return (
    <Callout
      tone="warn"
      actions={
        hasServer && (
          <Button size="sm" onClick={() => void transcription.setEngine('server')}>
            {t('transcription.hw.toServer')}
          </Button>
        )
      }
    >
      <p>
        <strong>{t('transcription.hw.title')}</strong> {t('transcription.hw.text')}
      </p>
      {!isBrowser && <p>{facts.filter(Boolean).join(' · ')}</p>}
      {!hasServer && <p className="engine-setup-lead">{t('transcription.hw.soon')}</p>}
    </Callout>
  );
}
