import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Аккаунт или выбранный период изменился.": ["The account or the chosen period has changed.", "Акаўнт або выбраны перыяд змяніўся.", "Аккаунт немесе таңдалған кезең өзгерді."],
  "Закрой окно и открой чеки заново.": ["Close this window and open the receipts again.", "Закрый акно і адкрый чэкі нанова.", "Терезені жауып, чектерді қайта аш."],
  "Дождись завершения загрузки чеков": ["Wait until the receipts are uploaded", "Дачакайся завяршэння загрузкі чэкаў", "Чектердің жүктелуін күт"],
  "Чеки выплаты РегДиру": ["Receipts of the regional director's payout", "Чэкі выплаты РэгДыру", "Өңірлік директорға төлем чектері"],
  "Чеки сохранены.": ["The receipts are saved.", "Чэкі захаваныя.", "Чектер сақталды."],
  "Обнови основной экран.": ["Refresh the main screen.", "Абнаві асноўны экран.", "Негізгі экранды жаңарт."],
};
