#include "app/activity/clues/KitSettings.h"

#include "app/activity/players/QueltPlayers.h"
#include "base/Log.h"

namespace Quelt::Creator {

namespace {

PerRun<std::optional<KitSettings>> now;

void ReadAgain() {
  const Json& kit = QueltPlayers::Setup().kit;
  now->reset();
  if (!kit.is_object()) return;
  Reading<KitSettings> read = Record::Read<KitSettings>(kit, Record::Blocks);
  if (!read) Log::Warning("[Kit] The scene's settings can't be read: " + read.why);
  now = std::move(read).OrDefault();
}

}  // namespace

bool KitSettings::Has(std::string_view tool) const { return std::ranges::find(tools, tool) != tools.end(); }

const ClueCategory* KitSettings::Category(std::string_view id) const {
  const auto found = std::ranges::find(categories, id, &ClueCategory::id);
  return id.empty() || found == categories.end() ? nullptr : &*found;
}

const KitSettings* KitSettings::Now() { return *now ? &**now : nullptr; }

Draft<KitSettings> KitSettings::Edit() { return Draft<KitSettings>(Now() ? *Now() : KitSettings()); }

void KitSettings::Save(Draft<KitSettings>& draft) {
  auto setup = QueltPlayers::Edit();
  // Stored settings can lack a list, and nothing could be added to one that isn't there.
  setup->kit = draft.Onto(Record::ToTree(Now() ? *Now() : KitSettings(), Record::Blocks));
  now = *draft;  // the next change builds on it, though the scene may not have it yet
  QueltPlayers::SaveSetup(setup);
}

void KitSettings::Boot() {
  QueltPlayers::SetupChanged->Listen(Action<>(&ReadAgain));
  ReadAgain();
}

}  // namespace Quelt::Creator
