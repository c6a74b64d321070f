/*
 * Lets the user choose how to prove the number, by call or SMS. The page shows a failed load, a
 * pending load or the choices, in that order of precedence. Each choice becomes a row that starts
 * the send for the phone held in the state, unless the method has to wait or a request is under
 * way.
 */
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { now } from "../../../platform/clock";
import { Divided } from "../../../uikit/rows/settingsRows";
import { IconChat, IconPhone, InlineNotice, ListRow, Panel, SecondaryButton } from "../../../uikit/UiKit";
import { PageBody, type PageProps, WaitingLine } from "./pageParts";
import { type MethodChoice, methodChoices, noticeKey, sendButton } from "./panelViews";

const ICONS = { call: IconPhone, sms: IconChat };

export function MethodPage({ flow, state }: PageProps<"chooseMethod">) {
  // This comes before the check for missing options. A failed load without data would otherwise
  // show the waiting line and offer no retry.
  if (flow.optionsFailed) {
    return (
      <PageBody>
        <InlineNotice text={t("profile.phone.choose.loadFailed")} />
        <SecondaryButton title={t("common.retry")} onPress={flow.reloadOptions} />
      </PageBody>
    );
  }
  if (!flow.options) return <WaitingLine text={t("profile.phone.choose.loading")} />;

  // The earlier attempt for this same phone is taken into account, so the choices can differ
  // between two numbers with equal options.
  const choices = methodChoices(flow.options, flow.attemptFor(state.phone));
  return (
    <>
      {state.notice && (
        <PageBody>
          <InlineNotice text={t(noticeKey(state.notice))} />
        </PageBody>
      )}
      {choices.length === 0 ? (
        <PageBody>
          <InlineNotice text={t("profile.phone.choose.none")} />
        </PageBody>
      ) : (
        <Panel>
          <Divided>
            {choices.map((choice) => (
              <MethodRow key={choice.method} flow={flow} state={state} choice={choice} />
            ))}
          </Divided>
        </Panel>
      )}
    </>
  );
}

function MethodRow({ flow, state, choice }: PageProps<"chooseMethod"> & { choice: MethodChoice }) {
  const { colors } = useTheme();
  const { method, labelKey, icon, tag, note } = choice;
  // The clock is read during the render, so a waiting text moves on only when the screen is
  // redrawn, as useCountdowns does each second while a limit is present.
  const button = sendButton(state, choice, now());
  // While the method has to wait, the waiting text takes the place of the note. The tag is hidden
  // and the row loses its press handler below, so all three depend on the same flag.
  const remark = button.waiting ? { key: button.labelKey, params: button.params } : note;
  const Icon = ICONS[icon];
  return (
    <ListRow
      variant="flat"
      wraps
      chevron
      title={t(labelKey)}
      subtitle={remark && t(remark.key, remark.params)}
      subtitleTag={tag && !button.waiting ? t(tag.key) : undefined}
      left={<Icon size={24} color={colors.brand} />}
      onPress={button.waiting || flow.loading ? undefined : () => flow.send(state.phone, method)}
    />
  );
}
