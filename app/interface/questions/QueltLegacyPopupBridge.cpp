/*
 * Lets the popup ask what older panels used to ask. Bind finds the panels by their paths; each
 * frame those that have just come into sight go to TakeOver, which reads words and buttons from
 * the panel's children, hides it and asks the same through QueltPopup. The answer fires the
 * clicked event of the panel's own button. A second component keeps a label on the text of its key
 * while it is enabled.
 */
#include "app/interface/questions/QueltLegacyPopupBridge.h"

#include "app/interface/kit/QueltHudPath.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Text.h"

namespace Quelt::UI {

namespace {

std::string TextIn(const Node& node) {
  Label* label = node.Below<Label>();
  return label ? label->text() : "";
}

}  // namespace

void QueltLegacyPopupBridge::Bind(Node* screen) {
  // Binding again starts afresh, and a path that leads to no node is passed over.
  panels_.clear();
  for (const std::string& path : paths) {
    if (Node* panel = QueltHudPath::Resolve(screen, path)) panels_.push_back({Ref<Node>(panel)});
  }
}

void QueltLegacyPopupBridge::OnLateFrame() {
  for (Panel& panel : panels_) {
    if (!panel.node) continue;
    // Read before TakeOver hides the panel: it counts as handled in this frame and is free again
    // in the next, once it is seen to be hidden.
    bool shown = panel.node->shown();
    if (shown && !panel.handled) TakeOver(*panel.node);
    panel.handled = shown;  // hidden now, it is asked about anew when it comes again
  }
}

// A known English or French word gives way to the program's own: " Oui " becomes the text of
// "common.yes". Other words stay just as they are, and a button without words, or none at all,
// gets the fallback key's text.
std::string QueltLegacyPopupBridge::AnswerWords(const Node* button, std::string_view fallbackKey) {
  static constexpr std::pair<std::string_view, std::string_view> Known[] = {
      {"yes", "yes"},       {"oui", "yes"},        {"no", "no"},           {"non", "no"},
      {"ok", "ok"},         {"okay", "ok"},        {"confirm", "confirm"}, {"confirmer", "confirm"},
      {"cancel", "cancel"}, {"annuler", "cancel"}, {"delete", "delete"},   {"supprimer", "delete"},
      {"close", "close"},   {"fermer", "close"}};
  std::string own = button ? TextIn(*button) : "", word = Text::Lower(Text::Trim(own));
  if (word.empty()) return QueltLoc::Get(fallbackKey);
  for (const auto& [said, key] : Known) {
    if (word == said) return QueltLoc::Get("common." + std::string(key));
  }
  return own;
}

void QueltLegacyPopupBridge::TakeOver(Node& panel) const {
  std::string title, message;
  Button *confirm = nullptr, *cancel = nullptr;
  // Only direct children are read. The last button with "yes" in its name confirms, the first
  // other button cancels, and the first label with words that is neither title nor button is the
  // message.
  for (Node* child : panel.children()) {
    Button* button = child->Get<Button>();
    if (child->name.starts_with("PopupTitle"))
      title = TextIn(*child);
    else if (button && Text::ContainsIgnoringCase(child->name, "yes"))
      confirm = button;
    else if (button && !cancel)
      cancel = button;
    else if (Label* label = child->Get<Label>(); !button && label && message.empty())
      message = label->text();
  }
  // The panel then stays in sight, and its handled mark keeps it from being tried again every
  // frame.
  if (!confirm) return;
  auto press = [](Button* button) { return Action<>(button, [button] { button->clicked(); }); };
  std::string name = Text::Lower(panel.name);
  if (name == "alert") {
    panel.SetActive(false);
    return QueltPopup::Notify(QueltLoc::Get("alert.title"), message, QueltLoc::Get("common.ok"), press(confirm));
  }
  std::string confirmWords = AnswerWords(&confirm->node(), confirmKey);
  std::string cancelWords = AnswerWords(cancel ? &cancel->node() : nullptr, cancelKey);
  // Quitting is tested first, because "leavegame" contains "leave" too: "LeaveGamePopup" takes the
  // "hud.quit" texts, "LeaveRoom" the "hud.leave" ones.
  bool quits = name.find("leavegame") != std::string::npos || name.find("quit") != std::string::npos;
  if (quits || name.find("leave") != std::string::npos) {
    std::string key = quits ? "hud.quit" : "hud.leave";
    title = QueltLoc::Get(key + "Title");
    message = QueltLoc::Get(key + "Message");
    confirmWords = QueltLoc::Get(key + "Confirm");
    cancelWords = QueltLoc::Get("common.stay");
  }
  panel.SetActive(false);
  // Without a cancel button the second answer is still offered, in the words of cancelKey, but
  // presses nothing.
  QueltPopup::Ask(title.empty() ? QueltLoc::Get("common.confirmTitle") : title, message, confirmWords, cancelWords,
                  press(confirm), cancel ? press(cancel) : Action<>());
}

void QueltLegacyLabel::OnEnable() {
  QueltLoc::Changed().Listen(this, &QueltLegacyLabel::Apply);
  // Applied at once, since it heard of no change while it was disabled.
  Apply();
}
void QueltLegacyLabel::OnDisable() { QueltLoc::Changed().Stop(this); }

void QueltLegacyLabel::Apply() {
  auto* label = node().Get<Label>();
  if (!label || key.empty()) return;
  // A key without text leaves the label's own words standing.
  if (std::string text = QueltLoc::Get(key); !text.empty()) label->SetText(text);
}

}  // namespace Quelt::UI
