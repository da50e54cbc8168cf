/*
 * Lays chips out in lines: each is built in the current line, measured, and moved to a new line if
 * it does not fit.
 */
#include "app/interface/panels/ChipLines.h"

#include "app/interface/widgets/QueltButtonGround.h"

namespace Quelt::Creator {

QueltButton& ChipLines::Add(const std::string& id, std::string_view words, bool chosen, const Action<>& press,
                            std::optional<Color> dot) {
  constexpr float Gap = 6;
  const auto begin = [&] {
    line_ = &CreatorUI::Row(column_, "ChipRow", Gap, 32).node();
    used_ = 0;
  };
  if (!line_) begin();
  QueltButton& chip = CreatorUI::Button(*line_, "", ButtonVariant::Secondary, "", press, ControlSize::Small);
  chip.node().name = "Chip_" + id;
  chip.label->SetTags(false).SetText(words);
  if (dot) CreatorUI::Dot(chip.node(), *dot, 10).node().SetIndex(0);
  chip.SetSelected(chosen);
  if (use_ == Use::Filtering) UI::QueltButtonGround::Set(chip, UI::QueltButtonGround::Kind::Filter);
  const float wide = Layout::Preferred(*chip.node().Get<Box>(), 0);
  // With a width of 100 and 60 used, a chip of 40 needs 106 and moves. The first of a line stays,
  // however wide it is.
  if (used_ > 0 && used_ + Gap + wide > width_) {
    begin();
    chip.node().SetParent(line_, Keep::Local);
  }
  used_ += wide + (used_ > 0 ? Gap : 0);
  return chip;
}

}  // namespace Quelt::Creator
