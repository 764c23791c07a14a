/** Folders inside a project that its tools fill again by themselves. */
export const WORKSPACE_CACHE_NAMES = ['node_modules', '__pycache__', '.venv', 'venv', '.cache'];
