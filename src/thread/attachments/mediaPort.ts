/*
 * Types the props of an optional contact sheet: visibility, closing, and the picked card.
 */
import type { ComponentType } from "react";
import type { ContactCard } from "../../content/envelope/payloads";

interface Layer {
  visible: boolean;
  onClose(): void;
}

export interface MediaLayerPorts {
  ContactPickSheet?: ComponentType<Layer & { onPick(contact: ContactCard): void }>;
}
