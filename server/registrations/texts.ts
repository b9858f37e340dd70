/*
 * Gives for each Russian message about a request its translations as an array, in the order
 * English, Belarusian, Kazakh.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Заявка уже одобрена": ["The request has already been approved", "Заяўка ўжо ўхвалена", "Өтінім бұрын мақұлданған"],
  "Заявка уже отклонена": ["The request has already been rejected", "Заяўка ўжо адхілена", "Өтінім бұрын қабылданбаған"],
  "Заявка не найдена": ["Request not found", "Заяўка не знойдзена", "Өтінім табылмады"],
};
