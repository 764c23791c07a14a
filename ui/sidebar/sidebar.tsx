/** The left column of the window. */
import { SidebarResizer } from './sidebar-resizer.tsx';
import './sidebar.css';

export function Sidebar() {
  return <SidebarResizer>{null}</SidebarResizer>;
}
