import { useState } from "react";
import { refreshAudioDevices, setAudioRoute } from "../conference/mediaControls";

/** Opens the sheet with a fresh list of devices, and closes it with the choice. */
export function useAudioRouteSheet() {
  const [isOpen, setIsOpen] = useState(false);
  const onClose = () => setIsOpen(false);
  return {
    isOpen,
    open() {
      refreshAudioDevices();
      setIsOpen(true);
    },
    props: {
      visible: isOpen,
      onClose,
      onSelect(id: string) {
        setAudioRoute(id);
        onClose();
      },
    },
  };
}
