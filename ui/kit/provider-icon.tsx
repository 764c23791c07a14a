import { vendorName } from '../../src/application/texts/names.ts';
import type { ModelVendor } from '../../src/domain/models/model-vendor.ts';
import { useT } from '../app/use-t.ts';
import { VENDOR_MARKS } from './vendor-marks.ts';
import './provider-icon.css';

interface ProviderIconProps {
  readonly vendor: ModelVendor;
  readonly size?: number;
}

/** The mark of a model's vendor. */
export function ProviderIcon({ vendor, size = 18 }: ProviderIconProps) {
  const t = useT();
  return (
    <img
      className="provider-icon"
      src={imageOf(vendor)}
      alt={vendorName(t, vendor)}
      width={size}
      height={size}
      draggable={false}
    />
  );
}

function imageOf(vendor: ModelVendor): string {
  const path = `<path fill='#171716' fill-rule='evenodd' d='${VENDOR_MARKS[vendor]}'/>`;
  const image = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24'>${path}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(image)}`;
}
