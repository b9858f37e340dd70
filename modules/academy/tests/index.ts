// The views "test" and "result".
import type { ScreenFactory } from "../frame/screen";

export const createTests: ScreenFactory = () => ({});
