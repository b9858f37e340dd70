import { moduleUrl, versioned } from "./module-files";

export interface ScriptRequest<Module> {
  file: string;
  /** The usable module, or nothing. Asked when the script has run and again when the time is up. */
  take(): Module | undefined;
  timeoutMs?: number;
  /** False lets the script run as soon as it arrives instead of in the order of the requests. */
  ordered?: boolean;
}

/**
 * Requests a module's script and resolves with the module or with nothing; it never rejects. A script that
 * failed is removed, so the next use asks the network again.
 */
export function loadScript<Module>(request: ScriptRequest<Module>): Promise<Module | undefined> {
  const { file, take, timeoutMs = 6000, ordered = true } = request;
  return new Promise((resolve) => {
    const script = document.createElement("script");
    const timer = setTimeout(settle, timeoutMs);

    // Also runs for a script that arrives after the time-out: too late for the promise, not for its binding.
    function settle(): void {
      clearTimeout(timer);
      let module: Module | undefined;
      try {
        module = take();
      } catch (error) {
        console.error(`[module] ${file} failed to bind`, error);
      }
      if (!module) script.remove();
      resolve(module);
    }

    script.src = versioned(moduleUrl(file));
    script.async = !ordered;
    script.setAttribute(`data-tarkel-${file}`, "1");
    script.addEventListener("load", settle);
    script.addEventListener("error", settle);
    document.head.append(script);
  });
}
