/*
 * Draws pages of UI kit controls with fixed sample texts, for a gallery that picks a page by its
 * key. Most handlers come from tell, so a test can check what a touch set off without any real
 * action behind it. Tabs and code cells keep local state and do respond, while much of the rest is
 * fixed and only reports. Colors come from useTheme, so the pages have to be rendered under a
 * ThemeProvider.
 */
import { type ReactNode, useState } from "react";
import { ScrollView, Text, View } from "react-native";
import { useTheme } from "../../../../src/foundation/theme";
import * as Kit from "../../../../src/uikit/UiKit";
import { heard, tell } from "./heard";

/**
 * The keys are the names that show() takes, and they become the testID around the page. The
 * components can be named before they appear because function declarations are hoisted.
 */
export const controlPages = {
  icons: Icons,
  buttons: Buttons,
  rows: Rows,
  fields: Fields,
  indicators: Indicators,
};

/**
 * Shared by most controls, which therefore all report alike. Where a test must know which part
 * answered, the control gets a handler of its own, such as audio, video or row.
 */
const press = tell("press");

/**
 * A long label, to show the checkbox beside more than a word or two.
 */
const CONSENT = "Я принимаю условия использования и политику конфиденциальности";

/**
 * Icons are found by export name, so a new one joins the page by itself. The lookahead drops names
 * that go on with Button, Tile or Card: IconChat passes, IconButton does not. Any other export
 * that starts with Icon but is no icon has to be added there, since the cast would hide the
 * mistake. The type IconComponent does no harm, because types do not exist at run time.
 */
const ICONS = Object.entries(Kit).filter(([name]) => /^Icon(?!Button|Tile|Card)/.test(name)) as [
  string,
  Kit.IconComponent,
][];
/**
 * These also match the filter above, so they are drawn twice: in the grid without `filled`, and
 * after it with `filled`.
 */
const FILLABLE = [Kit.IconChat, Kit.IconUsers, Kit.IconPhone, Kit.IconSliders, Kit.IconCall];

/**
 * Scrolls, so that the end of a page taller than the window can still be reached.
 */
function Column({ children }: { children: ReactNode }) {
  return <ScrollView contentContainerStyle={{ padding: 24, gap: 12 }}>{children}</ScrollView>;
}

/**
 * Wraps, so that controls that do not fit the width move to the next line instead of running off
 * the edge.
 */
function Line({ children }: { children: ReactNode }) {
  return (
    <View style={{ flexDirection: "row", flexWrap: "wrap", alignItems: "center", gap: 12 }}>{children}</View>
  );
}

function Icons() {
  const { ink, muted, brand } = useTheme().colors;
  // A width of 12.5% puts eight icons in a row. The caption leaves out the common prefix, so
  // IconChat reads Chat and has a better chance of fitting on its single line.
  return (
    <ScrollView contentContainerStyle={{ flexDirection: "row", flexWrap: "wrap", paddingVertical: 12 }}>
      {ICONS.map(([name, Icon]) => (
        <View key={name} style={{ width: "12.5%", height: 54, alignItems: "center", gap: 3 }}>
          <Icon color={ink} size={28} />
          <Text numberOfLines={1} style={{ color: muted, fontSize: 7 }}>
            {name.slice("Icon".length)}
          </Text>
        </View>
      ))}
      <Line>
        {FILLABLE.map((Icon, index) => (
          <Icon key={index} color={brand} size={22} filled />
        ))}
        <Kit.IconTicks color={brand} size={16} double />
      </Line>
    </ScrollView>
  );
}

function Buttons() {
  const { colors } = useTheme();
  // Has to equal the key of one of the chips, or none would be active at first.
  const [tab, setTab] = useState("in");
  // The label doubles as the key, so labels must differ. borderColor may be left out; only the
  // provider with a white background passes one.
  const provider = (label: string, icon: ReactNode, background: string, borderColor?: string) => ({
    key: label,
    label,
    icon,
    background,
    borderColor,
    onPress: press,
  });
  // The loading button still gets a handler, so a test can see whether a press on it is reported.
  // The checkbox is fixed as checked: a toggle is reported, but the box does not change.
  return (
    <Column>
      <Line>
        <Kit.ThemeToggle />
        <Kit.IconButton
          tone="brand"
          round
          size={40}
          icon={<Kit.IconPencil color={colors.onAccent} size={20} />}
          accessibilityLabel="Изменить"
          onPress={press}
        />
        <Kit.IconButton
          icon={<Kit.IconMore color={colors.ink} size={22} />}
          accessibilityLabel="Ещё"
          onPress={press}
        />
        <Kit.CallActionButtons
          audioLabel="Позвонить"
          videoLabel="Видеозвонок"
          onAudio={tell("audio")}
          onVideo={tell("video")}
        />
      </Line>
      <Kit.TabChips
        variant="segmented"
        items={[
          { key: "in", label: "Вход" },
          { key: "up", label: "Регистрация" },
        ]}
        active={tab}
        onChange={setTab}
      />
      <Kit.PrimaryButton title="Продолжить" onPress={press} />
      <Kit.PrimaryButton title="Отправить" loading onPress={press} />
      <Kit.SecondaryButton title="Отправить код ещё раз" onPress={press} />
      <Kit.SecondaryButton title="Поделиться" variant="outline" onPress={press} />
      <Kit.SecondaryButton title="Удалить аккаунт" variant="dangerOutline" onPress={press} />
      <Kit.SecondaryButton title="Не сейчас" variant="ghost" onPress={press} />
      <Kit.Checkbox checked onToggle={press}>
        {CONSENT}
      </Kit.Checkbox>
      <Kit.ProviderIconRow
        caption="Или войти через"
        providers={[
          provider("Яндекс", <Kit.IconYandex size={28} />, "#000000"),
          provider("Google", <Kit.IconGoogle size={28} />, "#FFFFFF", "#DADCE0"),
          provider("Apple", <Kit.IconApple size={28} />, "#000000"),
          provider("VK ID", <Kit.IconVk size={28} />, "#0077FF"),
        ]}
      />
      <Kit.TextLinks
        links={["Условия", "Конфиденциальность"].map((title) => ({
          key: title,
          title,
          url: "https://example.org",
        }))}
      />
    </Column>
  );
}

function Rows() {
  const { colors } = useTheme();
  // The labels serve as keys here, so the state starts with the text of the first chip.
  const [folder, setFolder] = useState("Все");
  // A plain function that returns an element, not a component, so it may be called in the middle
  // of the markup. Only the tile color varies; the icon keeps the color meant for accents.
  const tile = (Icon: Kit.IconComponent, color: string) => (
    <Kit.IconTile Icon={Icon} color={color} iconColor={colors.onAccent} />
  );
  // The counts 12, 0 and 3 are matched to the chips by index, with a zero among them to show that
  // case. In the contacts panel the row and the two call buttons inside it report different words,
  // so a touch on a button that also set off the row would be noticed. The disabled row has no
  // handler at all.
  return (
    <ScrollView>
      <Kit.ScreenHeader
        title="Настройки"
        right={
          <Kit.IconButton
            icon={<Kit.IconSearch color={colors.ink} size={22} />}
            accessibilityLabel="Поиск"
            onPress={press}
          />
        }
      />
      <Kit.TabChips
        items={["Все", "Личные", "Группы"].map((label, index) => ({
          key: label,
          label,
          count: [12, 0, 3][index],
        }))}
        active={folder}
        onChange={setFolder}
      />
      <Kit.ListRow
        title="Zuna"
        subtitleTag="Вы"
        subtitle="До встречи"
        subtitleIcon={<Kit.IconTicks double color={colors.readTick} size={14} />}
        left={<Kit.ServiceChatAvatar size={56} />}
        right={<Kit.UnreadCount count={4} />}
        onPress={press}
      />
      <Kit.Panel label="Интерфейс">
        <Kit.ListRow
          variant="flat"
          title="Оформление"
          subtitle="Тема, обои и размер шрифта"
          left={tile(Kit.IconSliders, colors.brand)}
          chevron
          onPress={press}
        />
        <Kit.PanelDivider inset={64} />
        <Kit.ListRow
          variant="flat"
          dense
          title="Уведомления"
          left={tile(Kit.IconBell, colors.accentWarm)}
          chevron
          onPress={press}
        />
        <Kit.PanelDivider inset={64} />
        <Kit.ListRow
          variant="flat"
          dense
          disabled
          title="Резервная копия"
          left={tile(Kit.IconRestore, colors.cta)}
        />
      </Kit.Panel>
      <Kit.Panel caption="Профиль" onCaptionPress={press}>
        <Kit.InfoRow value="@anna" label="Имя пользователя" hint="По нему вас найдут без номера телефона." />
      </Kit.Panel>
      <Kit.PanelPiece first caption="Контакты" style={{ marginTop: 12 }}>
        <Kit.ListRow
          variant="flat"
          title="Анна Александровна Преображенская"
          subtitle="в сети"
          onPress={tell("row")}
          right={
            <Kit.CallActionButtons
              audioLabel="Позвонить"
              videoLabel="Видеозвонок"
              onAudio={tell("audio")}
              onVideo={tell("video")}
            />
          }
        />
      </Kit.PanelPiece>
      <Kit.PanelPiece last>
        <Kit.PanelDivider />
        <Kit.ListRow variant="flat" dense regularTitle title="Борис" right={<Kit.Badge label="Ожидает" />} />
      </Kit.PanelPiece>
    </ScrollView>
  );
}

function Fields() {
  // Three of the six digits, so the notice below is visible at first. It goes away once the code
  // reaches six.
  const [code, setCode] = useState("427");
  // Two of the four cells are filled, which shows both looks at once.
  const [pin, setPin] = useState("12");
  // Focus on opening is turned off for both cell inputs, so neither of them grabs it when the page
  // appears. The search field has a fixed empty value: typing is reported through press but not
  // kept. The text fields with a defaultValue hold their own text.
  return (
    <Kit.AuthStep
      title="Регистрация"
      subtitle="Мы отправили код на вашу почту"
      cancelLabel="Отмена"
      onCancel={press}
    >
      <Kit.TextField label="Имя пользователя" prefix="@" defaultValue="anna" hint="От 5 до 32 знаков" />
      <Kit.TextField label="Пароль" secureTextEntry defaultValue="secret" error="Не меньше 8 знаков" />
      <Kit.TextField
        placeholder="Код устройства"
        action={{ icon: Kit.IconScanQr, label: "Сканировать", onPress: press }}
      />
      {code.length < 6 && <Kit.InlineNotice text="Введите все шесть цифр" />}
      <View style={{ gap: 16 }}>
        <Kit.OtpSlots value={code} onChange={setCode} autoFocus={false} />
        <Kit.PinCells value={pin} onChange={setPin} length={4} accessibilityLabel="PIN" autoFocus={false} />
        <Kit.SearchField value="" onChangeText={press} placeholder="Поиск" onClose={press} />
      </View>
    </Kit.AuthStep>
  );
}

function Indicators() {
  const { colors } = useTheme();
  // A flat box in place of a picture, to give the badges and rings something to lie on. Without
  // `as const` the alignment values would widen to string and no longer fit the style type.
  const photo = {
    width: 72,
    height: 72,
    alignItems: "center",
    justifyContent: "center",
    backgroundColor: "#6E8CA0",
  } as const;
  // The bar heights are uneven but the same on every run, and stay between 0 and 1: the first
  // three are 0, about 0.84 and about 0.76. Seeking pushes the bare fraction into heard, while the
  // progress stays at 0.4. One ring is given no upload value, to show preparing by itself.
  return (
    <Column>
      <Line>
        <Kit.Badge label="админ" tone="accent" />
        <Kit.Badge label="вы" tone="muted" />
        <Kit.UnreadCount count={7} />
        <Kit.UnreadCount count={120} muted />
        <Kit.VerifiedBadge />
        <Kit.ConnectingTitle variant="inline" title="Ян" connecting />
      </Line>
      <Line>
        <View style={photo}>
          <Kit.DownloadBadge />
        </View>
        <View style={photo}>
          <Kit.DualProgressRing prepare={0.7} upload={0.3} />
        </View>
        <View style={photo}>
          <Kit.DualProgressRing prepare={0.2} />
        </View>
        <View style={photo}>
          <Kit.MediaGoneBadge state="deleted" compact />
        </View>
      </Line>
      <Kit.Waveform
        bars={Array.from({ length: 50 }, (_, index) => Math.abs(Math.sin(index * index)))}
        progress={0.4}
        activeColor={colors.brand}
        inactiveColor={colors.brandHalf}
        onSeek={(fraction) => heard.push(fraction)}
      />
      <Line>
        <Kit.QrCode value="https://example.org/anna" size={110} />
        <View style={{ flex: 1 }}>
          <Kit.CheckRow status="done" label="Ключи" />
          <Kit.CheckRow status="failed" label="Контакты" note="Нет сети" />
          <Kit.CheckRow status="running" label="История" />
          <Kit.CheckRow status="pending" label="Стикеры" />
        </View>
      </Line>
      <Kit.IconCard
        icon={<Kit.IconKey color={colors.brand} size={20} />}
        title="PIN Zuna"
        text="PIN, который вы задали в настройках безопасности."
      />
      <Kit.EmptyState
        icon={<Kit.IconChat color={colors.brand} size={32} />}
        title="Пока нет чатов"
        hint="Напишите кому-нибудь из контактов"
        primaryAction={<Kit.PrimaryButton title="Новый чат" onPress={press} />}
      />
    </Column>
  );
}
