/** The editor takes its colours from the page's tokens, and so follows the theme. */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

export const editorColours = syntaxHighlighting(
  HighlightStyle.define([
    { tag: [tags.comment, tags.docComment], color: 'var(--muted)', fontStyle: 'italic' },
    {
      tag: [
        tags.keyword,
        tags.bool,
        tags.null,
        tags.atom,
        tags.modifier,
        tags.operatorKeyword,
        tags.controlKeyword,
      ],
      color: 'var(--lavender-ink)',
    },
    {
      tag: [tags.string, tags.special(tags.string), tags.regexp, tags.inserted, tags.character],
      color: 'var(--success-ink)',
    },
    {
      tag: [tags.number, tags.integer, tags.float, tags.unit, tags.constant(tags.name)],
      color: 'var(--warning-ink)',
    },
    {
      tag: [
        tags.function(tags.variableName),
        tags.function(tags.propertyName),
        tags.function(tags.definition(tags.variableName)),
        tags.heading,
        tags.labelName,
        tags.propertyName,
        tags.attributeName,
        tags.tagName,
      ],
      color: 'var(--accent-ink)',
    },
    {
      tag: [
        tags.typeName,
        tags.className,
        tags.namespace,
        tags.standard(tags.name),
        tags.meta,
        tags.annotation,
        tags.deleted,
        tags.invalid,
      ],
      color: 'var(--error-ink)',
    },
    { tag: [tags.heading, tags.strong], fontWeight: '600' },
    { tag: tags.emphasis, fontStyle: 'italic' },
    { tag: tags.link, textDecoration: 'underline' },
  ]),
);

export const editorTheme = EditorView.theme({
  '&': { height: '100%', color: 'var(--text)', backgroundColor: 'transparent' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { font: 'var(--type-code)' },
  '.cm-content': { padding: 'var(--space-close) 0', caretColor: 'var(--text)' },
  '.cm-line': { padding: '0 var(--space-near) 0 var(--space-tight)' },
  '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--text)', borderLeftWidth: '2px' },
  '.cm-gutters': {
    backgroundColor: 'var(--canvas)',
    borderRight: '1px solid var(--border)',
    color: 'var(--muted)',
  },
  '.cm-lineNumbers .cm-gutterElement': { padding: '0 0 0 var(--space-close)' },
  '.cm-activeLine, .cm-activeLineGutter': { backgroundColor: tinted('--text', 5) },
  '.cm-activeLineGutter': { color: 'var(--text)' },
  '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
    { backgroundColor: tinted('--accent', 30) },
  '.cm-selectionMatch': { backgroundColor: tinted('--accent', 15) },
  '&.cm-focused .cm-matchingBracket, .cm-matchingBracket': {
    backgroundColor: tinted('--accent', 20),
  },
  '&.cm-focused .cm-nonmatchingBracket': { backgroundColor: 'transparent' },
  '.cm-searchMatch': { backgroundColor: tinted('--warning', 30) },
  '.cm-searchMatch-selected': { backgroundColor: tinted('--warning', 55) },
  '.cm-foldPlaceholder': {
    margin: '0 var(--space-tight)',
    padding: '0 var(--space-tight)',
    border: '0',
    borderRadius: 'var(--radius-small)',
    backgroundColor: 'var(--groove)',
    color: 'var(--muted)',
  },
  '.cm-panels': { backgroundColor: 'var(--canvas)', color: 'var(--text)' },
  '.cm-panels-top': { borderBottom: '1px solid var(--border)' },
});

function tinted(colour: string, percent: number): string {
  return `color-mix(in srgb, var(${colour}) ${percent}%, transparent)`;
}
