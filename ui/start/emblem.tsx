/** A mountain lake in its valley. */
export function Emblem() {
  return (
    <svg viewBox="0 0 96 96" aria-hidden="true">
      <defs>
        <clipPath id="emblem-disc">
          <circle cx="48" cy="48" r="44" />
        </clipPath>
      </defs>
      <g clipPath="url(#emblem-disc)">
        <rect width="96" height="96" fill="#dfe9e4" />
        <circle cx="66" cy="27" r="7" fill="#f6f3e7" />
        <path d="M-6 62 26 24l14 16 10-9 52 42v20H-6z" fill="#7fae9b" />
        <path d="M26 24 40 40l-6 4-5-3-6 5-6-5-5 2z" fill="#f4f8f6" />
        <path d="M-4 66 22 50l20 12 22-14 40 20v32H-4z" fill="#2f7d63" />
        <path d="M-4 70c20-8 34-6 52-4s34 2 56-4v40H-4z" fill="#3f7fc4" />
        <path
          d="M18 76h34M44 83h30M26 89h22"
          stroke="#a9cdf0"
          strokeWidth="2"
          strokeLinecap="round"
        />
      </g>
    </svg>
  );
}
