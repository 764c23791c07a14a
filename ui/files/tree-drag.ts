/** What a drag from the tree of files carries: the path of an entry, and once more if it is a file. */
export const TREE_ENTRY_MIME = 'application/x-tarn-tree-entry';
export const TREE_FILE_MIME = 'application/x-tarn-tree-file';
