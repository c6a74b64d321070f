import { useEffect, useEffectEvent, useState } from "react";
import { fileUrl } from "../files";
import { toPlatformError } from "./errors";

/** The address from which the page loads a file of the app. Absent without a file, and while it opens. */
export function useFileUrl(file: string | undefined, onError: (error: Error) => void): string | undefined {
  const [opened, setOpened] = useState<{ file: string; url: string }>();
  const fail = useEffectEvent(onError);

  useEffect(() => {
    if (file === undefined) return;
    let isWanted = true;
    const opening = fileUrl(file).then(
      (handle) => {
        if (isWanted) setOpened({ file, url: handle.url });
        return handle;
      },
      (error) => {
        if (isWanted) fail(toPlatformError(error, "EIO"));
      },
    );
    return () => {
      isWanted = false;
      setOpened(undefined);
      void opening.then((handle) => handle?.release());
    };
  }, [file]);

  return opened?.file === file ? opened?.url : undefined;
}
