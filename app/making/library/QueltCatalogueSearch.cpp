/*
 * Puts together a search field from a plate, an outline, a lens and a clipped text area, and holds
 * its reports back until the typing pauses. A change in the field stamps the time and wakes the
 * component, and OnFrame compares the clock with that stamp. Now is the one way out: the pause,
 * Enter and Clear all end there, and it resets the stamp so that a waiting report isn't sent a
 * second time. A stamp of -1 means that nothing waits.
 */
#include "app/making/library/QueltCatalogueSearch.h"

#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "engine/interface/controls/Searches.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Cards = QueltCardFactory;
using Factory = QueltUIFactory;

QueltCatalogueSearch* QueltCatalogueSearch::Box(Node& row, float scale, std::string_view hintKey,
                                                Action<const std::string&> changed, float width) {
  const QueltTheme* theme = QueltThemes::Current();
  if (!theme) return nullptr;
  const auto& colors = theme->palette;
  // At least one pixel, or the caret would vanish at small scales: 0.2 gives round(0.4) = 0,
  // raised to 1, while 1.5 gives 3.
  const float radius = theme->metrics.radiusMedium, thin = std::max(1.0f, std::round(2 * scale));
  ::Box& box = Factory::Rect(row, "Search");
  // A narrow row may squeeze the box down to 150 units, but a box that was asked to be narrower,
  // say 120, keeps 120 as its minimum.
  Factory::Size(box, width * scale, 44 * scale).SetMinWidth(std::min(width, 150.0f) * scale);
  Image& plate = Cards::Fill(box, "Plate", colors.surfaceSunken, radius, scale);
  plate.pointerTarget = true;  // a press anywhere on it reaches the field
  Factory::Stretch(plate.box());
  Image& edge = Cards::Plain(Factory::Outline(box, "Edge", ColorRole::None, radius * scale,
                                              static_cast<int>(std::max(1.0f, std::round(scale)))));
  edge.SetColor(colors.border);

  ::Box& inner = Factory::Rect(box, "Inner");
  Factory::Stretch(inner);
  Factory::Row(inner, 10 * scale, QueltPanelParts::Pad(14, 12, 0, 0, scale));
  QueltIconSprites::Make(inner, "Lens", "search", 19 * scale, colors.textMuted);
  ::Box& area = Factory::Rect(inner, "Area");
  Factory::Size(area, -1, 44 * scale, 1);
  area.node().Add<ClipBox>().SetPadding({-2, -6, -2, -6});
  auto words = [&](const char* name, std::string_view key, const Color& colour) -> Label& {
    Label& text = Factory::Text(area, name, TextRole::Body, key, "", Align::MiddleLeft);
    // Tags are off because people type this text: "<b>" has to stay three characters.
    Cards::Words(text, 16, scale, &colour).SetWrap(false).SetTags(false);
    Factory::Stretch(text.box());
    return text;
  };
  Label &text = words("Text", "", colors.textPrimary), &hint = words("Hint", hintKey, colors.textMuted);
  hint.SetOverflow(Overflow::Ellipsis);

  TextField& field = box.node().Add<TextField>([&](TextField& made) {
    made.target = plate;
    made.tinted = false;
    made.limit = 80;
    made.caretWidth = thin;
    made.caretColor = colors.accent;
    made.selectionColor = colors.accentSoft;
    made.SetParts(&area, &text, &hint);
  });
  box.node().Add<Searches>();
  QueltFieldCare::Ready(&field);
  box.node().Add<QueltFieldFocus>([&](QueltFieldFocus& focus) {
    focus.field = field;
    focus.edge = edge;
  });
  QueltCatalogueSearch& search = box.node().Add<QueltCatalogueSearch>();
  search.field_ = field;
  // Set before the field is listened to, so that no report meets an empty action.
  search.changed_ = std::move(changed);
  field.changed.Listen(&search, &QueltCatalogueSearch::Typed);
  field.submitted.Listen(Action<const std::string&>(&search, [&search](const std::string&) { search.Now(); }));
  return &search;
}

// Each change starts the pause anew: with 0.3 seconds, changes at 10.0 and 10.2 lead to one
// report, in the first frame after 10.5.
void QueltCatalogueSearch::Typed(const std::string&) {
  typedAt_ = Clock::RealTime();
  Wake();
}

void QueltCatalogueSearch::OnFrame() {
  if (typedAt_ < 0) return Rest();
  if (Clock::RealTime() - typedAt_ > pause) Now();
}

void QueltCatalogueSearch::Now() {
  // Reset before the call, so that a stamp set by whoever hears the report isn't wiped out
  // afterwards.
  typedAt_ = -1;
  changed_(Text());
}

void QueltCatalogueSearch::Empty() {
  // Drops a report that still waits; otherwise the end of the pause would report the emptied field
  // after all.
  typedAt_ = -1;
  if (field_) field_->SetQuietly("");
}

void QueltCatalogueSearch::Clear() {
  // Now reports the empty text at once, even if the field was empty before.
  Empty();
  Now();
}

}  // namespace Quelt::UI
