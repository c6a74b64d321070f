import { useEffect, useEffectEvent, useState } from "react";
import { toPlatformError } from "./errors";
import { blobAt } from "./files/largeFiles";

/** Rejects a file that must not be loaded. */
type Check = (content: Blob) => Promise<void>;

interface OpenFile {
  url: Promise<string>;
  check: Check | undefined;
  users: number;
}

/** Views of one file share its address, so the gallery shows at once what its tile has loaded. */
const openFiles = new Map<string, OpenFile>();

async function open(file: string, check?: Check): Promise<string> {
  const content = await blobAt(file);
  await check?.(content);
  return URL.createObjectURL(content);
}

function hold(file: string, check?: Check): { url: Promise<string>; letGo(): void } {
  const known = openFiles.get(file);
  const held = known && known.check === check ? known : { url: open(file, check), check, users: 0 };
  const forget = () => openFiles.get(file) === held && openFiles.delete(file);
  openFiles.set(file, held);
  held.users += 1;
  // A file that did not open may be there for the next view.
  held.url.catch(forget);
  return {
    url: held.url,
    letGo() {
      held.users -= 1;
      if (held.users > 0) return;
      forget();
      held.url.then(URL.revokeObjectURL, forget);
    },
  };
}

/** The address from which the page loads a file of the app. Absent without a file, and while it opens. */
export function useFileUrl(
  file: string | undefined,
  onError: (error: Error) => void,
  check?: Check,
): string | undefined {
  const [opened, setOpened] = useState<{ file: string; url: string }>();
  const fail = useEffectEvent(onError);

  useEffect(() => {
    if (file === undefined) return;
    let isWanted = true;
    const held = hold(file, check);
    held.url.then(
      (url) => isWanted && setOpened({ file, url }),
      (error) => isWanted && fail(toPlatformError(error, "EIO")),
    );
    return () => {
      isWanted = false;
      setOpened(undefined);
      held.letGo();
    };
  }, [file, check]);

  return opened?.file === file ? opened?.url : undefined;
}
