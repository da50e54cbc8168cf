/*
 * Shows one item in a window that is made once and refilled for each item. Show raises Asked for
 * any unit whose kind is known, even if only its name may be told, and raises Shown only after the
 * window is open. A unit of an unknown kind does nothing at all.
 */
#include "app/activity/hands/ItemLookCloser.h"

#include "app/activity/items/ItemFrame.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
PerRun<Own<CreatorModal>> window;
void Hide() { (*window)->Show(false); }
}  // namespace

void ItemLookCloser::Show(const ItemUnit& unit) {
  constexpr size_t MostTags = 4;
  const auto def = unit.Def();
  if (!def) return;
  (*Asked)(unit);
  if (!def->lookCloser) return UI::PlayNotice::Show(def->Name());
  if (!*window) {
    window = CreatorUI::MakeModal("QueltItemCloser", "", 560, 0, true, CreatorUI::ModalOrder + 2);
    PlayPaper::Under(**window);
    (*window)->InPlay();
    (*window)->Closing.Listen(Action<>(&Hide));
  }
  CreatorModal& modal = **window;
  CreatorUI::Clear(*modal.body);
  CreatorUI::Clear(*modal.footer);
  modal.title->SetText(def->Name());

  Box& top = CreatorUI::Row(*modal.body, "Top", 16, 150, Align::UpperLeft);
  Box& picture = CreatorUI::Card(top, "Picture", ColorRole::SurfaceSunken, 14, 0, 0);
  Factory::Size(picture, 150, 150, 0, 0);
  ItemFrame::Fill(picture, def, 120);
  Box& words = CreatorUI::Column(top, "Words", 6);
  Factory::FillWidth(words);
  if (!def->tags.empty()) {
    Box& tags = CreatorUI::Row(words, "Tags", 6, 26);
    const Color accent = UI::QueltPaper::At(tags, ColorRole::Accent);
    // Only the first four tags fit the row: of six, the last two are left out.
    for (size_t i = 0; i < std::min(def->tags.size(), MostTags); ++i)
      CreatorUI::Pill(tags, def->tags[i], accent.WithAlpha(0.16f), accent);
  }
  const std::string about = def->description.Get();
  (about.empty() ? CreatorUI::Label(words, "items.closer.noDescription", TextRole::Body, ColorRole::TextMuted)
                 : CreatorUI::Words(words, about))
      .SetWrap(true);

  bool first = true;
  for (const ItemProperty& property : def->properties) {
    const std::optional<Json> value = unit.Value(property.key);
    // A null that comes from the kind means there is nothing to tell, so the row is skipped. A
    // null set on this very unit is shown.
    if (!value || (value->is_null() && !ItemUnit::Find(unit.overrides, property.key))) continue;
    // The line is drawn with the first row that is really shown, so an item without any has no
    // stray line.
    if (std::exchange(first, false)) Factory::Divider(*modal.body);
    Box& row = CreatorUI::Row(*modal.body, "Property", 12, 30);
    const std::string name = property.name.Get();
    // A property without a name is shown by its key.
    Factory::FillWidth(
        CreatorUI::Words(row, name.empty() ? property.key : name, TextRole::Body, ColorRole::TextSecondary));
    Label& shown = CreatorUI::Words(row, property.Words(*value), TextRole::BodyStrong);
    shown.SetAlign(AlignX::Right, AlignY::Middle);
    Factory::Size(shown, 220, 28);
  }
  CreatorUI::Spring(*modal.footer);
  CloseButton(*modal.footer, Action<>(&Hide));
  modal.Show(true);
  (*Shown)(*def);
}

}  // namespace Quelt::Creator
