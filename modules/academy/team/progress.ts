// The pane «Прогресс команды»: the city's photographers.
import type { PaneFactory } from "../admin/pane";

export const createTeamProgress: PaneFactory = () => undefined;
