/*
 * Shows the kit's heroes, onboarding step, sheets, menu and dialog as pages of the gallery.
 * Whatever can be closed is open from the start, with `visible` fixed, so closing is only reported
 * and the window stays until another page is shown. The lists of actions come from one shared
 * array, which lets the different frames be compared on the same content.
 */
import { ScrollView, Text, View } from "react-native";
import photo from "../../../../src/assets/brand/boy_dark.svg";
import { useTheme } from "../../../../src/foundation/theme";
import { BottomSheet } from "../../../../src/uikit/modals/BottomSheet";
import { ChoiceSheet } from "../../../../src/uikit/modals/ChoiceSheet";
import { DialogModal } from "../../../../src/uikit/modals/DialogModal";
import { DropdownMenu } from "../../../../src/uikit/modals/DropdownMenu";
import { MessageActionSheet } from "../../../../src/uikit/modals/MessageActionSheet";
import { SheetItem } from "../../../../src/uikit/modals/SheetItem";
import { SheetScrollView } from "../../../../src/uikit/modals/SheetScrollView";
import * as Kit from "../../../../src/uikit/UiKit";
import { tell } from "./heard";

/**
 * The values are components, not elements, because the gallery mounts the chosen one itself.
 */
export const framePages = {
  heroes: Heroes,
  welcome: Welcome,
  actions: Actions,
  choice: Choice,
  sheet: Sheet,
  menu: Menu,
  dialog: Dialog,
};

/**
 * Two separate words, so a test can tell a choice from a dismissal.
 */
const [press, close] = [tell("press"), tell("close")];

/**
 * Keys must be distinct, as the sheet and the menu use them as React keys. Deleting is the one
 * marked destructive.
 */
const ACTIONS = [
  { key: "reply", label: "Ответить", Icon: Kit.IconReply, onPress: press },
  { key: "pin", label: "Закрепить", Icon: Kit.IconPin, onPress: press },
  { key: "delete", label: "Удалить", Icon: Kit.IconTrash, destructive: true, onPress: press },
];

function Heroes() {
  const { colors } = useTheme();
  // The picture is an imported asset, so the test has no request for it to answer.
  return (
    <ScrollView>
      <Kit.PhotoHero
        uri={photo}
        title="Анна Преображенская"
        subtitle="@anna"
        note="В дороге"
        action={
          <Kit.IconButton
            tone="brand"
            round
            size={56}
            icon={<Kit.IconChat color={colors.onAccent} size={24} />}
            accessibilityLabel="Написать"
            onPress={press}
          />
        }
      />
      <Kit.GradientHero>
        <Kit.BrandMascot height={110} />
        <Kit.IconButton
          tone="hero"
          icon={<Kit.IconCamera color={colors.onHero} size={22} />}
          accessibilityLabel="Фото"
          onPress={press}
        />
      </Kit.GradientHero>
    </ScrollView>
  );
}

function Welcome() {
  return (
    <Kit.OnboardingStep
      leftLabel="Позже"
      onLeft={press}
      rightLabel="Далее"
      onRight={press}
      title="Добро пожаловать"
      text="Переписка и звонки, которые видите только вы"
    >
      <Kit.BrandMascot style={{ marginBottom: 24 }} />
      <Kit.AnimatedSlogan />
    </Kit.OnboardingStep>
  );
}

function Actions() {
  // The extra item stands before the shared ones and is disabled yet has a handler, so a test can
  // check that touching it reports nothing. The header behind the sheet shows its connecting
  // state.
  return (
    <View>
      <Kit.ScreenHeader title="Чаты" connecting />
      <MessageActionSheet
        visible
        onClose={close}
        items={[{ label: "Переслать", Icon: Kit.IconForward, disabled: true, onPress: press }, ...ACTIONS]}
      />
    </View>
  );
}

function Choice() {
  // The search text is fixed, so typing is reported while the header goes on showing the same
  // query.
  return (
    <View>
      <Kit.ScreenHeader
        title="Чаты"
        search={{ value: "Анна", onChangeText: press, placeholder: "Поиск", onClose: press }}
      />
      <ChoiceSheet visible onClose={close} title="Что сделать с сообщением?" items={ACTIONS} />
    </View>
  );
}

function Sheet() {
  // The key is taken out before the spread, because React wants it passed by itself and newer
  // versions warn when it arrives within spread props.
  return (
    <BottomSheet visible onClose={close}>
      <SheetScrollView>
        {ACTIONS.map(({ key, ...action }) => (
          <SheetItem key={key} {...action} />
        ))}
      </SheetScrollView>
    </BottomSheet>
  );
}

function Menu() {
  // The same items as in the sheet, but placed directly in the frame with no scroll view around
  // them.
  return (
    <DropdownMenu visible onClose={close}>
      {ACTIONS.map(({ key, ...action }) => (
        <SheetItem key={key} {...action} />
      ))}
    </DropdownMenu>
  );
}

function Dialog() {
  // The hook is called inside the markup but still runs on each render of Dialog, which the rules
  // of hooks require; it must not be moved behind a condition. The cancel button and a dismissal
  // both report close, and sending reports press.
  return (
    <DialogModal visible onClose={close}>
      <Text style={{ color: useTheme().colors.ink, fontSize: 20, fontWeight: "700" }}>Пожаловаться</Text>
      <Kit.TextField flush multiline rows={3} label="Что случилось?" defaultValue="Рассылает рекламу" />
      <Kit.PrimaryButton title="Отправить" onPress={press} />
      <Kit.SecondaryButton title="Отмена" variant="ghost" onPress={close} />
    </DialogModal>
  );
}
