// The counted nouns of the academy, each with its number.
import { pluralize } from "../../../lib/text";

export const lessonsText = (count: number) => `${count} ${pluralize(count, "урок", "урока", "уроков")}`;
