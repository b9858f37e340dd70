/*
 * Turns a file name and a `take` function, which finds the published module, into a loader. A
 * module that is already there wins over a request. Otherwise `isBuilt` decides whether a script
 * is asked for at all, and the reported failure picks the message of the rejection.
 */
import { loadScript, type ScriptFailure, type ScriptRequest } from "../../lib/net/load-script";
import { isBuilt } from "../../lib/net/module-files";

export interface LateScript<Module> extends Omit<ScriptRequest<Module>, "ordered" | "onFailure"> {
  failures: Readonly<Record<ScriptFailure, string>>;
}

/** A loader whose callers share one attempt. A failure rejects with its reason, and the next call asks again. */
export function lateScript<Module>({ failures, ...request }: LateScript<Module>): () => Promise<Module> {
  let attempt: Promise<Module> | undefined;

  async function fetchModule(): Promise<Module> {
    // A file that is not built makes no request, so this first value also picks its message.
    let failure: ScriptFailure = "error";
    const onFailure = (reason: ScriptFailure) => {
      failure = reason;
    };
    const module = isBuilt(request.file) ? await loadScript({ ...request, ordered: false, onFailure }) : undefined;
    if (!module) throw new Error(failures[failure]);
    return module;
  }

  return async () => {
    const present = request.take();
    if (present) return present;
    attempt ??= fetchModule().finally(() => {
      attempt = undefined;
    });
    return attempt;
  };
}
