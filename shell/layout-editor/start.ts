/*
 * Puts the layout editor on the globals together with one record of tab layouts that both share.
 */
import type { TabLayout } from "../../contracts/layout";
import { expose } from "../../lib/globals";
import { layoutEditor } from "./index";

export function startLayoutEditor(): void {
  const layouts: Record<string, TabLayout> = {};
  expose({ TAB_LAYOUTS: layouts, ...layoutEditor.bind({ getTabLayouts: () => layouts }) });
}
