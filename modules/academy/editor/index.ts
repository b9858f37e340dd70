// The pane «Контент»: modules, lessons, tests and questions.
import type { PaneFactory } from "../admin/pane";
import { createContentEditor } from "./content";
import { mayEditAcademy } from "./rights";

export const createEditor: PaneFactory = (host, box) => createContentEditor(host, box, mayEditAcademy);
