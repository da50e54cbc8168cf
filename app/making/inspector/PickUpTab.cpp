/*
 * Adds the rows for a thing that players may take: whether each gets a copy, and what happens
 * after letting go. Two properties hold the latter, returnAfter and drops, and the choice and the
 * seconds field both write returnAfter.
 */
#include "app/making/inspector/PickUpTab.h"

#include "app/space/elements/QueltElementProps.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

Toggle& OwnCopyRow::Build(SelectionRows& rows, std::string_view hintKey) {
  return rows.Turn("objects.own", rows.Of(&QueltElementProps::own), hintKey, "objects.own.tip");
}

void PickUpTab::Build(SelectionRows& rows) {
  using Thing = SelectionRows::Thing;
  CreatorUI::Hint(rows.page(), "pickup.hint");
  OwnCopyRow::Build(rows, "pickup.own.hint");
  const auto write = [&rows](float seconds) {
    rows.Change([&](const Thing&, QueltElementProps& props) { props.returnAfter = seconds; });
    rows.Fill();
  };
  enum { Falls, Stays, Returns };
  rows.Choose("pickup.letGo", {"pickup.letGo.falls", "pickup.letGo.stays", "pickup.letGo.returns"},
              {[](const Thing& thing) -> int {
                 // A return time of 0 or more wins over drops; a negative one means no return, and
                 // drops decides between falling and staying.
                 return thing.props.returnAfter >= 0 ? Returns : thing.props.drops ? Falls : Stays;
               },
               [&rows](int chosen, bool) {
                 rows.Change([&](const Thing&, QueltElementProps& props) {
                   // Returns gives 3 seconds and drops on, Falls -1 and on, Stays -1 and off.
                   props.returnAfter = chosen == Returns ? Usual : -1;
                   props.drops = chosen != Stays;
                 });
                 rows.Fill();
               }},
              "pickup.letGo.tip");
  Box& after = CreatorUI::LabelledRow(rows.page(), "pickup.after", 140, "pickup.after.tip");
  // Held between 0 and 3600: -5 becomes 0, which still counts as returning.
  rows.Number(after,
              {[](const Thing& thing) { return thing.props.returnAfter; },
               [write](float seconds, bool) { write(std::clamp(seconds, 0.0f, Longest)); }},
              "0.#", 90);
  CreatorUI::Label(after, "gates.seconds", TextRole::BodySmall, ColorRole::TextSecondary);
  rows.Only(after, [&rows] { return rows.props().returnAfter >= 0; });
}

}  // namespace Quelt::Creator
