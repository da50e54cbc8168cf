/*
 * Fills the gallery page for what the interface says to its user: toasts, questions, a menu, a
 * tooltip, a standing notice and a log. Most specimens are a button made by Specimens::Try with
 * the call it shows as its action. Where something must be remembered or the button's own place is
 * needed, a small component is added to the button's node and listens to its click. The log
 * differs: its logger sits on the section and is given a hidden line and a panel to work with.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/notices/IngameLogger.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/widgets/QueltContextMenu.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

// Takes the short key, as in "undo". Calls that want a key instead of a finished text, such as
// ShowKey, are given the whole one, as in "gallery.toast.undone".
std::string Say(std::string_view key) { return QueltLoc::Get(Specimens::Key(key)); }

// One flag picks the wording and is also handed on to Ask: true asks with "popup.delete",
// "popup.delete.about" and "delete", false with the three texts for publishing.
void Question(bool destructive) {
  QueltPopup::Ask(Say(destructive ? "popup.delete" : "popup.publish"),
                  Say(destructive ? "popup.delete.about" : "popup.publish.about"),
                  Say(destructive ? "delete" : "publish"), QueltLoc::Get("common.cancel"), {}, {}, destructive);
}

// The values come in the order of the fields, so values[0] is the name of the space and the index
// must follow if the fields change places. An empty name gives the text of "form.noName" as the
// objection; otherwise the answer is an empty string.
void Prompt() {
  QueltPrompt::Ask(
      Say("prompt.title"), Say("prompt.about"),
      {{"gallery.space", "", "gallery.space.hint", false, 60},
       {"gallery.description", "", "gallery.description.hint", true, 400}},
      "common.confirm",
      [](const QueltPrompt::Values& values) { return values[0].empty() ? Say("form.noName") : std::string(); }, {});
}

// Opens the menu below the button that asks for it.
struct MenuButton final : Component {
  void Open() {
    using Item = QueltContextMenu::Item;
    // Asked for at each press, not once, so the menu opens by the button even after the page has
    // scrolled or been laid out anew.
    auto corner = node().Get<Box>()->Corners()[0];
    QueltContextMenu::Open(
        {corner.x, corner.y - 4},
        {Item::Keyed("gallery.edit", "edit", {}).WithHint("E"), Item::Keyed("gallery.share", "share", {}),
         Item::Sub("gallery.moveTo", "folder",
                   {Item::Keyed("gallery.images", "image", {}), Item::Keyed("gallery.documents", "description", {})}),
         Item::Line(), Item::Keyed("gallery.publish", "public", {}).Off(),
         Item::Keyed("gallery.delete", "delete", {}, true)});
  }
};

struct Notice final : Component {
  bool raised = false;
  // The flag turns first and the new state decides: the first press raises the notice, the second
  // lowers it. Both calls must name the same notice, Muted, or the second would not take back what
  // the first put up.
  void Turn() {
    raised = !raised;
    if (!raised) return QueltStandingNotice::Lower(QueltStandingNotice::Muted);
    QueltStandingNotice::Raise(QueltStandingNotice::Muted, 0xE02B, Say("muted"), Say("muted.about"),
                               ColorRole::Warning);
  }
};

}  // namespace

void Messages(Node& sheet) {
  Node& toasts = Specimens::Section(sheet, "toasts");
  Specimens::Caption(toasts, "toasts.about");
  Node& kinds = Specimens::Row(toasts);
  Specimens::Try(kinds, "toast.info", [] { QueltToasts::ShowKey("gallery.toast.info.text"); });
  Specimens::Try(kinds, "toast.success",
                 [] { QueltToasts::ShowKey("gallery.toast.success.text", ToastKind::Success); });
  Specimens::Try(kinds, "toast.warning",
                 [] { QueltToasts::ShowKey("gallery.toast.warning.text", ToastKind::Warning); });
  Specimens::Try(kinds, "toast.error", [] { QueltToasts::Error(Say("toast.error.text")); });
  Specimens::Try(kinds, "toast.action", [] {
    QueltToasts::ShowAction(Say("toast.action.text"), "delete", Say("undo"),
                            [] { QueltToasts::ShowKey("gallery.toast.undone", ToastKind::Success); });
  });

  Node& popups = Specimens::Section(sheet, "popups");
  Specimens::Caption(popups, "popups.about");
  Node& questions = Specimens::Row(popups);
  Specimens::Try(questions, "popup.question", [] { Question(false); });
  Specimens::Try(questions, "popup.danger", [] { Question(true); });
  Specimens::Try(questions, "popup.notice",
                 [] { QueltPopup::Notify(Say("popup.notice.title"), Say("popup.notice.about")); });
  Specimens::Try(questions, "popup.prompt", Prompt);
  // This form of Ask hands back something to wait for. Nothing here needs the answer, so it is let
  // go with Forget.
  Specimens::Try(questions, "popup.picture", [] {
    QueltPopup::Ask({.title = Say("card.garden"),
                     .message = Say("popup.picture.about"),
                     .confirm = Say("enter"),
                     .cancel = QueltLoc::Get("common.cancel"),
                     .picture = Specimens::Landscape(0),
                     .description = Say("popup.picture.description")})
        .Forget();
  });

  Node& rest = Specimens::Columns(sheet);
  Node& menus = Specimens::Section(Specimens::Column(rest), "menus");
  Specimens::Caption(menus, "menus.about");
  Node& row = Specimens::Row(menus);
  // Made without an action, because the component that answers the click lives on the button's own
  // node and can be added only once the button exists.
  QueltButton& menu = Specimens::Try(row, "openMenu", {});
  menu.clicked.Listen(&menu.node().Add<MenuButton>(), &MenuButton::Open);
  QueltTooltipTarget::Explain(&Specimens::Try(row, "restHere", {}, ButtonVariant::Ghost), "gallery.restHere.tip");

  Node& notices = Specimens::Section(Specimens::Column(rest), "notices");
  Specimens::Caption(notices, "notices.about");
  Node& signs = Specimens::Row(notices);
  QueltButton& mute = Specimens::Try(signs, "notice.turn", {});
  mute.clicked.Listen(&mute.node().Add<Notice>(), &Notice::Turn);

  Node& lines = Specimens::Section(sheet, "log");
  Specimens::Caption(lines, "log.about");
  Node& line = Specimens::Row(lines);  // to be copied
  Specimens::Literal(line, "");
  // The line serves as the pattern for log entries, so it is switched off and does not show as an
  // empty entry itself.
  line.SetActive(false);
  Node& panel = Specimens::Column(lines, -1, 4);
  panel.SetActive(false);
  auto& log = lines.Add<IngameLogger::Logger>();
  log.logPrefab = line;
  // One panel plays both parts, the place for the entries and the interface of the log.
  log.logContent = log.logInterface = panel;
  // Holding log by reference works beyond the end of this function because the logger is a
  // component of the section, not a local object.
  Specimens::Try(lines, "log.add", {&log, [&log] { log.AddLog(Say("toast.info.text"), {0, 0, 0, 0}, 4); }});
}

}  // namespace Quelt::UI::Pages
