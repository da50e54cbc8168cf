/*
 * Registers the cutscene records and passes their changes on to Changed and to the dropdown of
 * cutscenes; changes of other kinds of record are dropped first.
 */
#include "app/activity/present/QueltCutscene.h"

#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

std::vector<QueltCutscene*> QueltCutscene::Present() { return QueltRecords::All<QueltCutscene>(Kind); }

void QueltCutscene::Boot() {
  QueltRecords::Add<QueltCutscene>(Kind);
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](std::string_view kind, auto&) {
    if (kind != Kind) return;
    (*Changed)();
    DynamicDropdownRegistry::Changed("creator.cutscenes");
  }));
}

}  // namespace Quelt::Creator
