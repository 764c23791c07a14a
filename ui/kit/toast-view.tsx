import type { ReactNode } from 'react';
import { useT } from '../app/use-t.ts';
import { Icon } from './icon.tsx';
import './toast-view.css';

interface ToastViewProps {
  readonly text: ReactNode;
  readonly kind: 'info' | 'error';
  readonly onClose: () => void;
}

export function ToastView({ text, kind, onClose }: ToastViewProps) {
  const t = useT();
  return (
    <div className={`toast toast-${kind}`} role={kind === 'error' ? 'alert' : 'status'}>
      <span className="notice-dot" aria-hidden="true" />
      <div className="toast-text">{text}</div>
      <button
        type="button"
        className="icon-btn icon-btn-sm"
        aria-label={t('common.close')}
        onClick={onClose}
      >
        <Icon name="x" size={14} />
      </button>
    </div>
  );
}
