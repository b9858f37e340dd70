/** Before the scope of a day plan of which the device holds something unconfirmed; the scope begins with its person. */
export const PLAN_DRAFTS_PREFIX = "tarkel:day-plan:autosave:";
