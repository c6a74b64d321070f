import type { ComponentType } from "react";
import type { ContactCard } from "../../content/envelope/payloads";
import type { PendingAttachment } from "../composer/pendingAttachment";

export type PhotoEditResult =
  | { kind: "reverted"; originalPath: string }
  | {
      kind: "edited";
      path: string;
      width: number;
      height: number;
      edit: NonNullable<PendingAttachment["edit"]>;
    };

interface Layer {
  visible: boolean;
  onClose(): void;
}

export interface MediaLayerPorts {
  PhotoEditor?: ComponentType<{
    target: Pick<PendingAttachment, "srcPath" | "edit">;
    onDone(result: PhotoEditResult): void;
    onCancel(): void;
  }>;
  ContactPickSheet?: ComponentType<Layer & { onPick(contact: ContactCard): void }>;
}
