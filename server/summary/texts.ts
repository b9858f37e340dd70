/*
 * Gives the notes' and marks' error messages in other languages. The Russian message is the key,
 * and its translations stand in a fixed order: English, Belarusian, Kazakh.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Заметка должна быть текстом": ["A note must be text", "Нататка павінна быць тэкстам", "Жазба мәтін болуы керек"],
  "Заметку уже изменил другой пользователь": ["Another user has already changed the note", "Нататку ўжо змяніў іншы карыстальнік", "Жазбаны басқа пайдаланушы өзгертіп қойған"],
  "Укажи, поставить отметку или снять": ["Say whether to set the mark or take it off", "Пазнач, паставіць адзнаку ці зняць", "Белгіні қою не алып тастау керегін көрсет"],
};
