import { placeTitle } from '../../../src/application/tasks/place-texts.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import type { FeaturePlace } from './use-feature-place.ts';

interface FeaturePlacePickerProps {
  readonly place: FeaturePlace;
  readonly disabled?: boolean;
}

/** Nothing to choose from, and nothing wrong: nothing to see. */
export function FeaturePlacePicker({ place, disabled = false }: FeaturePlacePickerProps) {
  const t = useT();
  const { places, selected, setSelected, isRemote, ready, loading, error } = place;
  return (
    <>
      {places.length > 1 && (
        <SegmentedControl
          label={t('remote.capabilities.place')}
          value={selected}
          options={places.map(option => ({ value: option.id, label: placeTitle(t, option) }))}
          disabled={disabled}
          onChange={setSelected}
        />
      )}
      {error !== null && <Callout tone="err">{errorMessageText(t, error)}</Callout>}
      {isRemote && !ready && !loading && error === null && (
        <p role="status" className="item-page-hint">
          {t('remote.capabilities.offline')}
        </p>
      )}
    </>
  );
}

/** For a browser that has no computer behind it yet. */
export function NoServerHint() {
  const t = useT();
  return <p role="status">{t('web.noServer')}</p>;
}
