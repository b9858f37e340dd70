// The counted nouns of the academy, each with its number.
import { pluralize } from "../../../lib/text";

export const daysText = (count: number) => `${count} ${pluralize(count, "день", "дня", "дней")}`;
export const lessonsText = (count: number) => `${count} ${pluralize(count, "урок", "урока", "уроков")}`;
