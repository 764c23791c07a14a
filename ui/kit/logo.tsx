import { BrandMark } from './brand-mark.tsx';
import './logo.css';

const MARK_SIZES = { sm: 20, md: 26, lg: 40 } as const;

interface LogoProps {
  readonly size?: keyof typeof MARK_SIZES;
  readonly suffix?: string;
}

export function Logo({ size = 'md', suffix = 'Verdal' }: LogoProps) {
  return (
    <span role="img" aria-label={`Tarn ${suffix}`} className={`logo logo-${size}`}>
      <BrandMark size={MARK_SIZES[size]} />
      <span className="logo-word">tarn</span>
      <span className="logo-suffix">{suffix}</span>
    </span>
  );
}
