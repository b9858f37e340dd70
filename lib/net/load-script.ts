import { moduleUrl, versioned } from "./module-files";
import { noteOpened } from "./opened-files";

export type ScriptFailure = "error" | "timeout" | "unusable";

interface ScriptRequest<Module> {
  file: string;
  /** The usable module, or nothing. Asked when the script has run and again when the time is up. */
  take(): Module | undefined;
  timeoutMs?: number;
  /** False lets the script run as soon as it arrives instead of in the order of the requests. */
  ordered?: boolean;
  /** Where the script's `data-tarkel-…` attribute does not follow from its file name. */
  marker?: string;
  /** Hears why nothing came: the network, the time limit, or a script that ran and published nothing usable. */
  onFailure?(reason: ScriptFailure): void;
}

/**
 * Requests a module's script and resolves with the module or with nothing; it never rejects. A script that
 * failed is removed, so the next use asks the network again.
 */
export function loadScript<Module>(request: ScriptRequest<Module>): Promise<Module | undefined> {
  const { file, take, timeoutMs = 6000, ordered = true, marker = file } = request;
  return new Promise((resolve) => {
    const script = document.createElement("script");
    const timer = setTimeout(() => settle("timeout"), timeoutMs);

    // Also runs for a script that arrives after the time-out: too late for the promise, not for its binding.
    function settle(failure: ScriptFailure): void {
      clearTimeout(timer);
      let module: Module | undefined;
      try {
        module = take();
      } catch (error) {
        console.error(`[module] ${file} failed to bind`, error);
      }
      if (!module) {
        script.remove();
        request.onFailure?.(failure);
      } else {
        noteOpened(moduleUrl(file));
      }
      resolve(module);
    }

    script.src = versioned(moduleUrl(file));
    script.async = !ordered;
    script.setAttribute(`data-tarkel-${marker}`, "1");
    script.addEventListener("load", () => settle("unusable"));
    script.addEventListener("error", () => settle("error"));
    document.head.append(script);
  });
}
