import { Icon } from '../../kit/icon.tsx';

/** Stays at the connector that it is about, where an error notice would float over the window. */
export function ConnectorError({ children }: { readonly children: string }) {
  return (
    <p className="field-error" role="alert">
      <Icon name="alertCircle" size={14} /> {children}
    </p>
  );
}
