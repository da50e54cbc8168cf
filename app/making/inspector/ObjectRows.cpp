/*
 * Keeps a list of rows and makes a small button of each whose test accepts the object.
 */
#include "app/making/inspector/ObjectRows.h"

#include "app/interface/panels/BelowField.h"
#include "app/making/panels/InspectorTab.h"
#include "base/NamedList.h"

namespace Quelt::Creator {

namespace {
PerRun<NamedList<ObjectRows::Row>> rows;
}

void ObjectRows::Add(Row row) { rows->Put(std::move(row)); }

// Uses the same test as Build, so the names match its buttons. A row without a test fits
// everything.
std::string ObjectRows::Said(const RuntimeMadeObject& object) {
  std::string names;
  for (const Row& row : *rows) {
    if (!row.fits || row.fits(object)) names += " " + row.name;
  }
  return names;
}

void ObjectRows::Build(Node& page, RuntimeMadeObject& object) {
  for (const Row& row : *rows) {
    if (row.fits && !row.fits(object)) continue;
    // The press is copied, so the button does not lean on the list's entry.
    CreatorUI::Button(AmongFields(page, InspectorTab::LabelWidth), row.key, ButtonVariant::Secondary, row.icon,
                      Action<>(&object, [&object, press = row.press] { press(object); }), ControlSize::Small,
                      row.key + ".tip")
        .node()
        .name = row.name;
  }
}

}  // namespace Quelt::Creator
