import { useEffect, useEffectEvent, useState } from "react";
import { toPlatformError } from "./errors";
import { blobAt } from "./files/largeFiles";

/** Rejects a file that must not be loaded. */
type Check = (content: Blob) => Promise<void>;

async function open(file: string, check?: Check): Promise<string> {
  const content = await blobAt(file);
  await check?.(content);
  return URL.createObjectURL(content);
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
    const opening = open(file, check).then(
      (url) => {
        if (isWanted) setOpened({ file, url });
        return url;
      },
      (error) => {
        if (isWanted) fail(toPlatformError(error, "EIO"));
      },
    );
    return () => {
      isWanted = false;
      setOpened(undefined);
      void opening.then((url) => url && URL.revokeObjectURL(url));
    };
  }, [file, check]);

  return opened?.file === file ? opened?.url : undefined;
}
