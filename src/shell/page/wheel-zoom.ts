/**
 * Turns the wheel into zooming while Ctrl is held. Only then: a page that may keep the wheel from
 * scrolling scrolls less smoothly.
 */
export function zoomWithWheel(zoom: (closer: boolean) => void): void {
  const turn = (event: WheelEvent) => {
    if (!event.ctrlKey || event.defaultPrevented) return;
    event.preventDefault();
    if (event.deltaY !== 0) zoom(event.deltaY < 0);
  };
  addEventListener('keydown', ({ key }) => {
    if (key === 'Control') addEventListener('wheel', turn, { passive: false });
  });
  const stop = () => removeEventListener('wheel', turn);
  addEventListener('keyup', ({ key }) => key === 'Control' && stop());
  addEventListener('blur', stop);
}
