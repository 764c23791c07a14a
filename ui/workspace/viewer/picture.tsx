interface PictureProps {
  readonly address: string;
  readonly name: string;
  readonly onError?: () => void;
}

/** A picture at its own size, or as large as there is room. */
export function Picture({ address, name, onError }: PictureProps) {
  return (
    <div className="viewer-picture">
      <img src={address} alt={name} onError={onError} />
    </div>
  );
}
