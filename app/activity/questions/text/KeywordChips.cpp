/*
 * Shows a learner which keyword groups the answer already names. Build lays out one chip for each
 * group, in rows that wrap at the width of the context, and Paint then colours them for a given
 * answer. Chips, groups and flags are matched by index alone, so all three must keep the order of
 * FreeText::Groups. While the learner writes, Paint reports a count as a hint; on reveal it lists
 * what is missing instead.
 */
#include "app/activity/questions/text/KeywordChips.h"

#include "app/activity/questions/text/FreeText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltIconSprites;

KeywordChips* KeywordChips::Build(Node& parent, QuizPlayContext& context) {
  const std::vector<FreeText::WordGroup> groups = FreeText::Groups(context.item);
  // A reveal shows the groups even where the item hides them during play.
  const bool shown = context.reveal || FlagOf(context.item.data, "showGroups", true);
  if (FreeText::Check(context.item) != FreeText::Keywords || groups.empty() || !shown) return nullptr;
  constexpr float Gap = 8, Around = 44;  // the name of a chip
  Box& column = CreatorUI::Column(parent, "Groups", Gap);
  KeywordChips& chips = column.node().Add<KeywordChips>();
  chips.context_ = Own(&context);
  Box* row = &CreatorUI::Row(column, "Row", Gap, 30);
  float taken = 0;  // of the row
  for (const FreeText::WordGroup& group : groups) {
    Image& plate = Factory::Panel(*row, "Group", ColorRole::SurfaceSunken, 15);
    // Paint sets the colours of plate and name itself, so their themed parts are switched off.
    plate.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
    Factory::Row(plate, 6, {10, 12, 4, 4});
    Factory::Size(plate, -1, 30, 0);
    Image& sign = CreatorUI::Icon(plate, "radio_button_unchecked", 16);
    Factory::Size(sign, 16, 16, 0, 0);
    ::Label& name = CreatorUI::Words(plate, group.Name(context.language), TextRole::BodySmall);
    name.node().Get<UI::QueltThemedText>()->SetEnabled(false);
    chips.chips_.push_back({plate, sign, name.SetWrap(false)});
    // The 44 are the plate's padding of 10 and 12, the sign's 16 and the gap of 6. A name 53 wide
    // takes 59 + 44 = 103.
    const float width = std::ceil(name.Preferred().x * 1.1f) + Around;  // it is bold once it is found
    // The first chip of a row stays there even if it is too wide, or an empty row would be left
    // above it.
    if (taken > 0 && taken + width > context.width) {
      row = &CreatorUI::Row(column, "Row", Gap, 30);
      // The width is known only once the chip is built, so it starts in the old row and moves.
      plate.node().SetParent(&row->node(), Keep::Local);
      taken = 0;
    }
    taken += width + Gap;
  }
  // Only a reveal has this label, and Paint tells by it where its result goes.
  if (context.reveal) {
    chips.missing_ = CreatorUI::Words(parent, "", TextRole::BodySmall, ColorRole::Danger);
    chips.missing_->SetWrap(true);
  }
  return &chips;
}

void KeywordChips::Paint(std::string_view answer) {
  const std::vector<FreeText::WordGroup> groups = FreeText::Groups(context_->item);
  const std::vector<bool> found = FreeText::Found(context_->item, answer);
  const bool reveal = context_->reveal;
  const Color hit = UI::QueltPaper::At(node(), ColorRole::Success),
              miss = UI::QueltPaper::At(node(), reveal ? ColorRole::Danger : ColorRole::TextMuted);
  std::vector<std::string> missing;
  int hits = 0;
  // The item is read again here, so the shorter list sets the end.
  for (size_t i = 0; i < std::min(chips_.size(), found.size()); ++i) {
    const Color& tone = found[i] ? hit : miss;
    const Chip& chip = chips_[i];
    QueltIconSprites::Set(chip.sign.Get(), found[i] ? "check_circle_fill"
                                           : reveal ? "cancel"
                                                    : "radio_button_unchecked");
    chip.sign->SetColor(tone);
    chip.name->SetColor(tone);
    chip.name->SetBold(found[i]);
    chip.plate->SetColor(found[i] ? hit.WithAlpha(0.16f)
                         : reveal ? miss.WithAlpha(0.12f)
                                  : UI::QueltPaper::At(node(), ColorRole::SurfaceSunken));
    hits += found[i];
    if (found[i]) continue;
    std::vector<std::string> words = groups[i].Words(context_->language);
    // Three words are enough as examples of what would have counted.
    if (words.size() > 3) words.resize(3);
    for (std::string& word : words) {
      if (word.ends_with('*')) word.replace(word.size() - 1, 1, "…");  // its author's sign for any ending
    }
    missing.push_back(groups[i].Name(context_->language) + " (" + Text::Join(words, ", ") + ")");
  }
  if (missing_) {
    missing_->SetText(
        missing.empty() ? std::string()
                        : QueltLoc::GetIn(context_->language, "quiz.keywords.missing", {Text::Join(missing, "  ·  ")}));
  } else if (!reveal) {
    context_->Hint(
        QueltLoc::GetIn(context_->language, "quiz.keywords.count", {hits, FreeText::Needed(context_->item)}));
  }
}

}  // namespace Quelt::Creator
