// Long work on files, with its bar above the listing. Of one kind there is one at a time.

import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { errorMessage } from "../../../lib/parse";
import type { Drive } from "../context";

interface Progress {
  done: number;
  /** 0 while nobody knows. */
  total: number;
}

export function workHtml({ label, done, total }: Progress & { label: Html | string }): Html {
  const marks = {
    "aria-valuenow": done,
    "aria-valuemax": total,
    style: `--value:${total ? (100 * done) / total : 0}%`,
  };
  return html`<div class="docs-work"><p class="note" role="status">${label}</p>
    <span class="bar bar-thin" role="progressbar" aria-label="Загрузка…"${marksHtml(marks)}></span></div>`;
}

export type Step = (progress: Progress) => void;

export interface Works {
  /** Nothing comes back when it failed, which a toast has said, or when the same kind was running already. */
  run<Result>(kind: string, label: string, work: (step: Step) => Promise<Result>): Promise<Result | undefined>;
}

export function createWorks(drive: Drive): Works {
  const { docsWorks } = findElements({ docsWorks: "element" });
  const running = new Map<string, Progress & { label: string }>();

  function paint(): void {
    patch(docsWorks, html`${[...running.values()].map(workHtml)}`);
  }

  return {
    async run(kind, label, work) {
      if (running.has(kind)) return undefined;
      const show = (progress: Progress) => {
        running.set(kind, { label, ...progress });
        paint();
      };
      show({ done: 0, total: 0 });
      try {
        return await drive.during(work(show));
      } catch (error) {
        drive.host.toast(errorMessage(error, "Ошибка"), "error");
        return undefined;
      } finally {
        running.delete(kind);
        paint();
      }
    },
  };
}
