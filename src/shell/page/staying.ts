/** Keeps a window on its page, and lets the application decide whether the window may close. */
export function keepPage(): void {
  let leaving = false;
  navigation.addEventListener('navigate', event => {
    // Requests are decided on by the shell. These addresses make none, or start other programs.
    if (!/^https?:/.test(event.destination.url)) event.preventDefault();
    leaving = !event.defaultPrevented;
    setTimeout(() => {
      leaving = false;
    });
  });
  // The browser then asks whether the page may go, and the shell answers.
  addEventListener('beforeunload', event => {
    if (!leaving) event.preventDefault();
  });
}
