// The editor of a city's day plan: one dialog for the whole app.
import { defineEntry } from "../../lib/define-entry";

export default defineEntry({ mount: () => ({}) });
