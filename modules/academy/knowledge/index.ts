// The tabs "knowledge", "quiz" and "board", and the view "certificate".
import type { ScreenFactory } from "../frame/screen";

export const createKnowledge: ScreenFactory = () => ({});
