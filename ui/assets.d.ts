declare module '*.css';

declare module '*.svg' {
  const address: string;
  export default address;
}

/** The styles as a text, for where they aren't those of the page. */
declare module '*.css?inline' {
  const styles: string;
  export default styles;
}

/** Where the page finds the file. */
declare module '*?url' {
  const address: string;
  export default address;
}
