import './spinner.css';

interface SpinnerProps {
  readonly size?: number;
  /** Without one it is decoration beside a text. */
  readonly label?: string | undefined;
}

export function Spinner({ size = 14, label }: SpinnerProps) {
  const meaning = label ? { role: 'status', 'aria-label': label } : { 'aria-hidden': true };
  return <span className="spinner" style={{ '--icon-size': `${size}px` }} {...meaning} />;
}
