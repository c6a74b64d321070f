import { showDialog, showToast } from "../overlay/show";
import { chooseFiles } from "../pickers/chooseFiles";
import { sealedStore } from "../storage/sealedStore";
import { texts } from "../texts";
import { type DeviceContact, parseVcards } from "./vcard";

// A browser has no phone book, so the user hands one over as a file. That is the permission, too.

const BOOK = "book";
const store = sealedStore<DeviceContact[]>("phone-book");

/** Absent until the user has agreed. */
export async function importedBook(): Promise<DeviceContact[] | undefined> {
  const [book] = await store.get([BOOK]);
  return book;
}

/** False when the user refuses. */
export async function importBook(): Promise<boolean> {
  const book = await askForBook();
  if (book) await store.set([[BOOK, book]]);
  return book !== undefined;
}

function askForBook(): Promise<DeviceContact[] | undefined> {
  const words = texts();
  return new Promise((resolve) => {
    const refuse = () => resolve(undefined);
    showDialog({
      form: "alert",
      title: words.contactsTitle,
      message: words.contactsHint,
      buttons: [
        { text: words.contactsChooseFile, onPress: () => resolve(readChosenFile()) },
        { text: words.contactsEmptyBook, onPress: () => resolve([]) },
        { text: words.contactsRefuse, style: "cancel", onPress: refuse },
      ],
      onDismiss: refuse,
    });
  });
}

/** A closed picker or a wrong file leads back to the question. */
async function readChosenFile(): Promise<DeviceContact[] | undefined> {
  const [file] = await chooseFiles({ accept: ".vcf,text/vcard", multiple: false });
  const book = file ? await parseVcards(await file.text()) : [];
  if (book.length > 0) return book;
  if (file) showToast(texts().contactsUnreadable);
  return askForBook();
}
