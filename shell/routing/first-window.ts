import { isBooting, nextPaint } from "../../lib/dom/first-frame";
import { screenPages } from "../../lib/dom/in-sight";

const MARK = "shows-first-window";

/**
 * For a screen that opens at its top: what lies below its first window comes a frame later. Which of its cards do so in any
 * usual window is said by its sheet, under this mark.
 */
export async function showFirstWindow(): Promise<void> {
  if (isBooting()) return;
  const page = screenPages().find(({ hidden }) => !hidden);
  page?.classList.add(MARK);
  await nextPaint();
  page?.classList.remove(MARK);
}
