/*
 * Builds the heading row of a page: a pill that says what the thing is, then a field that renames
 * it. NameHead::Add returns the row's node, and AddNameHead puts the field there.
 */
#include "app/making/panels/KeepsName.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

Node& NameHead::Add(Node& page, std::string_view kindKey, Color colour) {
  Box& head = CreatorUI::Row(page, "NameHead", 8, 40);
  CreatorUI::Pill(head, QueltLoc::Get(kindKey), colour.WithAlpha(0.16f), colour);
  return head.node().Add<NameHead>().node();
}

void AddNameHead(Node& page, RuntimeMadeObject& object, std::string_view kindKey, Color colour,
                 std::string_view placeholderKey, const std::string& name) {
  Node& head = NameHead::Add(page, kindKey, colour);
  // Both handlers keep a copy of the name from when the row was built. For "Gate", typing " Gate "
  // renames nothing, as the ends are trimmed before comparing.
  TextField& field = CreatorUI::Field(head, placeholderKey, name, {&object, [&object, name](const std::string& typed) {
                                                                     if (Text::Trim(typed) != name)
                                                                       QueltRecords::Rename(object, typed);
                                                                   }});
  KeepsName(field, [name] { return name; });
}

}  // namespace Quelt::Creator
