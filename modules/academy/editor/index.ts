// The pane «Контент»: modules, lessons, tests and questions.
import type { PaneFactory } from "../admin/pane";

export const createEditor: PaneFactory = () => undefined;
