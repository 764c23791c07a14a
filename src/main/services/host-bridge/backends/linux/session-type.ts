export type SessionType = 'x11' | 'wayland' | 'none';

/** A Wayland desktop may also have an X server, for older programs only. */
export function detectSessionType(env: NodeJS.ProcessEnv): SessionType {
  const named = env.XDG_SESSION_TYPE?.toLowerCase();
  if (named === 'wayland' || (env.WAYLAND_DISPLAY && !env.DISPLAY)) return 'wayland';
  return named === 'x11' || env.DISPLAY ? 'x11' : 'none';
}
