// Whether the service worker could be installed in this browser. Without it the app does not start without a network, and
// no push arrives.
let isRefused = false;

export async function installWorker(url: string): Promise<void> {
  if (!navigator.serviceWorker) return;
  try {
    const registration = await navigator.serviceWorker.register(url);
    const { installing } = registration;
    installing?.addEventListener("statechange", () => {
      // One that a newer has replaced ends in the same state.
      isRefused = installing.state === "redundant" && !registration.active;
    });
  } catch {
    isRefused = true;
  }
}

/** By this page's own attempt. */
export const hasInstallationFailed = () => isRefused;
