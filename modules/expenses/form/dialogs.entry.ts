// The dialogs around an expense. They need nothing of the book, which hears of their writes by the change notice.
import { defineEntry } from "../../../lib/define-entry";
import { createFilesDialog } from "../files/files-dialog";
import { createUploader } from "../files/upload";
import { createChooser } from "../inbox/chooser";
import { createExpenseDialog } from "./expense-dialog";

export default defineEntry({
  offers: [
    "openExpenseDialog",
    "openRejectedExpenseEditor",
    "finbOpenFiles",
    "finbUploadFiles",
    "uploadExpenseReceiptFile",
    "offerSharedFiles",
  ],
  ifLoaded: ["expenseFormIsSaving"],
  // One uploader is made first and handed to both dialogs, so the expense form and the files
  // dialog send through the same one.
  mount(host) {
    const uploader = createUploader(host);
    const dialog = createExpenseDialog(host, uploader);
    return {
      ...createFilesDialog(host, uploader),
      offerSharedFiles: createChooser(host, dialog.shareFilesToExpense),
      expenseFormIsSaving: dialog.isSaving,
      // With a from object the form opens through openWhereLeft, even when its cityInView is
      // undefined. Without one, openExpenseDialog opens it directly.
      openExpenseDialog: async (kind, from) =>
        Boolean(from ? await dialog.openWhereLeft(kind, from.cityInView) : dialog.openExpenseDialog(kind)),
      // An item reaches the form only while its approval is "rejected". An item in another state
      // gets an info toast, a missing one an error toast, and both end in false.
      async openRejectedExpenseEditor(item) {
        if (item?.approval === "rejected") return Boolean(dialog.correctExpense(item));
        if (item) host.toast("Расход уже отправлен на одобрение", "info");
        else host.toast("Расход не найден — обнови страницу", "error");
        return false;
      },
    };
  },
});
