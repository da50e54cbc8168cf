/*
 * Keeps one button with an arrow, and a line beside it, at the start of a head. ToPage and
 * ToWindow store where it leads and call Show, which builds the two anew when the name has
 * changed. A page goes before the window below, both for the name and for the press.
 */
#include "app/interface/panels/WayBack.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltButton& WayBack::Add(Node& head, std::string_view key, const Action<>& go, ControlSize size) {
  QueltButton& back = CreatorUI::Button(head, key, ButtonVariant::Ghost, "arrow_back", go, size);
  back.node().name = "Back";
  return back;
}

void WayBack::ToPage(const CreatorModal& modal, std::string_view key, const Action<>& go) {
  auto& way = modal.head->node().Need<WayBack>();
  way.page_ = key;
  // An empty action ends the page: Name and Go then fall back to the window below, if there is
  // one.
  way.toPage_ = go;
  way.Show();
}

void WayBack::ToWindow(CreatorModal& modal, const CreatorModal* from) {
  auto& way = modal.head->node().Need<WayBack>();
  way.modal_ = modal;
  way.from_ = from ? from->title : nullptr;
  way.Show();
}

// A new language wakes the component for one late frame, in which Show compares the names again
// and Rest puts it back to sleep.
void WayBack::OnEnable() { QueltLoc::Changed().Listen(this, &WayBack::Wake); }

void WayBack::OnLateFrame() {
  Show();
  Rest();
}

std::string WayBack::Name() const {
  if (toPage_) return QueltLoc::Get(page_);
  if (!from_) return {};
  // Phones hide some titles, which then don't hear that the language changes.
  if (auto* words = from_->node().shown() ? nullptr : from_->node().Get<UI::LocalizedText>()) words->Apply();
  // Without the separator, find gives npos and the whole title stays. An empty title becomes the
  // general word, as an empty name would mean no button at all.
  const std::string title = from_->text().substr(0, from_->text().find(" · "));  // what follows says of what it is
  return title.empty() ? QueltLoc::Get("common.back") : title;
}

void WayBack::Go() {
  // Works on a copy, because the action may call ToPage and so replace toPage_ while it runs.
  if (const Action<> toPage = toPage_)
    toPage();
  else if (modal_)
    modal_->RaiseClosing();
}

void WayBack::Show() {
  constexpr float Share = 0.3f;  // of the window: a longer name would leave the title no room
  const Box* card = node().parent()->Get<Box>();
  const bool liesOnPage = node().Need<LayoutSize>().ignored();  // a head without a title
  // A card 600 wide allows 180, one of 1000 allows 240, or 300 on phones. On a page the limit is
  // 0, so the general word is shown whatever the name.
  const float longest =
      liesOnPage ? 0 : std::min(UI::QueltPhoneSize::IsPhone() ? 320.0f : 240.0f, Share * card->width());
  const std::string name = Name();
  if (std::exchange(shown_, name) == name) return;
  for (const Ref<Node>& part : {button_, line_}) {
    if (!part) continue;
    // Hidden at once, so that the old parts take no room beside the new ones until they are gone.
    part->SetActive(false);
    Destroy(*part);  // it may be just pressed
  }
  if (name.empty()) return;
  QueltButton& button = Add(node(), "common.back", {this, &WayBack::Go});
  Label& words = *button.label;
  // Otherwise this component could write the general word over the name when the language changes.
  if (auto* localized = words.node().Get<UI::LocalizedText>()) DestroyNow(*localized);
  words.SetText(name).SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  if (words.Preferred().x > longest) words.SetText(QueltLoc::Get("common.back"));
  // The least width is what the content wants, so a long title can't squeeze the button.
  Factory::Size(button).SetMinWidth(button.node().Get<RowLayout>()->Wants(0).preferred);
  button.node().SetIndex(0);
  Image& line = Factory::Divider(node(), "BackLine", true);
  Factory::Size(line, 1, 28, -1, 0);
  line.node().SetIndex(1);
  button_ = button.node();
  line_ = line.node();
}

}  // namespace Quelt::Creator
