import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Партнёр": ["Partner", "Партнёр", "Серіктес"],
  "Месяц не закрыт": ["The month is not closed", "Месяц не закрыты", "Ай жабылмаған"],
};
