/*
 * Lists the preset looks and keeps track of which one is being tried. A press on a row goes to
 * Preview(), which locks the buttons and raises Previewed; whoever listens must answer with
 * Loaded(), or they stay locked until the next Open(). Only a look that has loaded can be taken,
 * which raises Chosen. Everything visible is derived in Refresh() from shown_ and loading_, so it
 * has to follow each change of them.
 */
#include "app/activity/talkers/QueltNpcLookPicker.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/people/avatars/QueltAvatarService.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltNpcLookPicker& QueltNpcLookPicker::Create(Node& parent) {
  Box& page = CreatorUI::Column(parent, "NpcLookPicker", 12);
  Factory::Size(page, -1, -1, 1);
  auto& picker = page.node().Add<QueltNpcLookPicker>();
  picker.Build();
  picker.Close();
  return picker;
}

void QueltNpcLookPicker::Build() {
  CreatorUI::Overline(node(), "npc.look.overline");
  CreatorUI::Label(node(), "npc.look.title", TextRole::Heading);
  CreatorUI::Label(node(), "npc.look.subtitle", TextRole::BodySmall, ColorRole::TextSecondary);
  for (const QueltAvatarService::Preset& preset : QueltAvatarService::Presets) {
    QueltButton& row =
        CreatorUI::Button(node(), preset.NameKey, ButtonVariant::Secondary, "person",
                          {this, [this, url = std::string(preset.Url)] { Preview(url); }}, ControlSize::Large);
    row.node().name = "Look" + std::to_string(rows_.size() + 1);
    Factory::FillWidth(row.node());
    rows_.push_back(&row);
  }
  status_ = CreatorUI::Label(node(), "npc.look.pick", TextRole::Caption, ColorRole::TextMuted);
  Box& footer = CreatorUI::Row(node(), "Footer", 10, 44);
  // The link is passed as a copy, so a listener that opens the picker again, which clears shown_,
  // doesn't empty the text it is reading.
  use_ = CreatorUI::Button(footer, "npc.look.use", ButtonVariant::Primary, "check", {this, [this] {
                                                                                       if (!shown_.empty() && !loading_)
                                                                                         Chosen(std::string(shown_));
                                                                                     }});
  Factory::FillWidth(use_->node());
}

void QueltNpcLookPicker::Open() {
  // Forgetting the last look also makes a late answer for it count for nothing, and a load that
  // was under way no longer locks the rows.
  shown_.clear();
  loading_ = false;
  Refresh();
  node().SetActive(true);
}

void QueltNpcLookPicker::Preview(const std::string& url) {
  // One look loads at a time. After a failure shown_ is empty, so the same row can be pressed
  // again.
  if (loading_ || url == shown_) return;
  // The state is set before the event, since a listener may call Loaded() from within it.
  shown_ = url;
  loading_ = true;
  Refresh();
  Previewed(url);
}

void QueltNpcLookPicker::Loaded(const std::string& url, bool ok) {
  if (url != shown_) return;
  loading_ = false;
  if (!ok) shown_.clear();
  Refresh(ok ? "" : "npc.look.failed");
}

void QueltNpcLookPicker::Refresh(std::string_view messageKey) {
  for (size_t i = 0; i < rows_.size(); ++i) {
    // rows_ was filled in the order of Presets, so the same index fits both.
    const bool selected = QueltAvatarService::Presets[i].Url == shown_;
    rows_[i]->SetSelected(selected);
    rows_[i]->ShowPicture(selected && !loading_ ? "check_circle" : "person");
    rows_[i]->SetInteractable(!loading_);
  }
  use_->SetInteractable(!loading_ && !shown_.empty());
  const std::string_view key = !messageKey.empty() ? messageKey
                               : loading_          ? "npc.look.loading"
                               : shown_.empty()    ? "npc.look.pick"
                                                   : "npc.look.ready";
  status_->node().Need<UI::LocalizedText>().SetKey(key);
}

}  // namespace Quelt::Creator
