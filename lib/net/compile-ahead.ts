/** Asks the browser to compile a whole script on another thread while it arrives, not piece by piece as it runs. */
export const COMPILE_AHEAD = "//# allFunctionsCalledOnLoad";
