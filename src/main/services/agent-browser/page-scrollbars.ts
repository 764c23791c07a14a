/** Thin scrollbars for the pages of the web that the application shows, whatever they look like. */
export const PAGE_SCROLLBAR_STYLE = `
::-webkit-scrollbar { width: 10px; height: 10px; }
::-webkit-scrollbar-track, ::-webkit-scrollbar-corner { background: transparent; }
::-webkit-scrollbar-thumb {
  background: rgb(128 128 128 / 45%);
  background-clip: padding-box;
  border: 3px solid transparent;
  border-radius: 999px;
}
::-webkit-scrollbar-thumb:hover { background-color: rgb(128 128 128 / 70%); }
`;
