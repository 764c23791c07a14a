/** The tools that this application gives the agent; the engine puts "host_" before each name. */

export const DESKTOP_TOOL_NAMES = [
  'screenshot',
  'snapshot',
  'click_element',
  'set_value',
  'element_action',
  'click',
  'double_click',
  'right_click',
  'move',
  'type',
  'key',
  'scroll',
  'window_list',
  'focus_window',
] as const;

export const SERVER_TOOLS = ['server_start', 'server_list', 'server_logs', 'server_stop'] as const;

export const TERMINAL_TOOLS = ['terminal_read', 'terminal_run'] as const;

export const BROWSER_TOOL_NAMES = [
  'preview_open',
  'browser_navigate',
  'browser_snapshot',
  'browser_take_screenshot',
  'browser_click',
  'browser_type',
  'browser_press_key',
  'browser_mouse_wheel',
  'browser_navigate_back',
  'browser_resize',
  'browser_emulate_media',
  'browser_console_messages',
  'browser_network_requests',
  'browser_evaluate',
  'browser_show',
] as const;
