export interface PaneProps {
  /** False while another pane is shown, or none: what was shown once stays mounted. */
  readonly active: boolean;
}
