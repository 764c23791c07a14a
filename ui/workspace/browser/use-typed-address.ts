import { useEffect, useRef, useState } from 'react';

/** The text of an address field: that of the page, but not while the user is writing another. */
export function useTypedAddress(url: string) {
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState<string | null>(null);
  const isWriting = useRef(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins
  useEffect(() => {
    if (!isWriting.current) setTyped(null);
  }, [url]);

  const reset = () => {
    isWriting.current = false;
    setTyped(null);
  };
  return {
    addressRef: field,
    address: typed ?? url,
    onAddressChange(text: string) {
      isWriting.current = true;
      setTyped(text);
    },
    /** What was begun on a new tab stays there. */
    onAddressLeft: () => url !== '' && reset(),
    /** The words have been taken. */
    submitted() {
      reset();
      field.current?.blur();
    },
  };
}
