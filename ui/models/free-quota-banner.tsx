/** Stands in the composer when money or quota stop the task, with the way to go on. */
import type { SendBlock } from '../../src/application/tasks/send-state.ts';
import type { RouterModel } from '../../src/domain/account/router-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import './free-quota-banner.css';

export interface ModelOffer {
  readonly blocked: SendBlock;
  readonly twin: RouterModel | null;
  readonly freeAlternative: RouterModel | null;
}

export interface FreeQuotaBannerProps extends ModelOffer {
  readonly switchModel: (model: RouterModel) => void;
  readonly chooseModel: () => void;
  readonly busy: boolean;
  readonly error: string | null;
}

export function FreeQuotaBanner(props: FreeQuotaBannerProps) {
  const { blocked, twin, freeAlternative, switchModel, chooseModel, busy, error } = props;
  const t = useT();
  const app = useApp();
  const isSpent = blocked.code === 'freeQuota';
  const target = isSpent ? twin : freeAlternative;
  return (
    <div
      role="status"
      aria-busy={busy}
      className={classNames('free-quota-banner', isSpent && 'is-warning')}
    >
      <p className="free-quota-banner-text">
        <Icon name={isSpent ? 'alertTriangle' : 'info'} />
        <span>
          {blocked.message}
          {error && <span className="free-quota-banner-error">{error}</span>}
        </span>
      </p>
      <div className="free-quota-banner-actions">
        {target ? (
          <Button size="sm" variant="primary" busy={busy} onClick={() => switchModel(target)}>
            {t(isSpent ? 'composer.blocked.takePaid' : 'composer.blocked.switch')}
          </Button>
        ) : (
          <Button size="sm" onClick={chooseModel}>
            {t('chat.freeQuota.pickModel')}
          </Button>
        )}
        {!isSpent && (
          <Button size="sm" onClick={() => void app.auth.topUp()}>
            {t('account.topUp')}
          </Button>
        )}
      </div>
    </div>
  );
}
