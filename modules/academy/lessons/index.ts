// The views "module" and "lesson".
import type { ScreenFactory } from "../frame/screen";

export const createLessons: ScreenFactory = () => ({});
