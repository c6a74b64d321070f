/*
 * Offers the camera, the library and any extra items in a choice sheet, and reports the picked
 * photo's uri to the caller.
 */
import { t } from "../../foundation/i18n/translate";
import { type Choice, ChoiceSheet } from "../../uikit/modals/ChoiceSheet";
import { IconCamera, IconImage } from "../../uikit/UiKit";
import { type PhotoSource, pickAvatarPhoto } from "./pickAvatarPhoto";

interface AvatarSourceSheetProps {
  visible: boolean;
  title: string;
  onClose(): void;
  onPicked(uri: string): void;
  extraItems?: readonly Choice[];
}

export function AvatarSourceSheet({ onPicked, extraItems = [], ...sheet }: AvatarSourceSheetProps) {
  async function pick(source: PhotoSource): Promise<void> {
    const uri = await pickAvatarPhoto(source);
    // When the pick yields no uri, the caller is not told.
    if (uri) onPicked(uri);
  }

  const items = [
    { key: "camera", label: t("profile.takePhoto"), Icon: IconCamera, onPress: () => pick("camera") },
    { key: "library", label: t("profile.pickFromGallery"), Icon: IconImage, onPress: () => pick("library") },
    ...extraItems,
  ];
  return <ChoiceSheet {...sheet} items={items} />;
}
