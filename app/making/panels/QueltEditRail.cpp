#include "app/making/panels/QueltEditRail.h"

#include "app/making/panels/CreatorLauncher.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/QueltSharedHud.h"
#include "base/NamedList.h"

namespace Quelt::Creator {

using Hud = UI::QueltSharedHud;

namespace {

constexpr const char* ButtonName = "Creator_tools";

struct Place {
  std::string_view id, group;
};
constexpr std::string_view Activities = "creator.tools.group.activities", People = "creator.tools.group.people",
                           Places = "creator.tools.group.places", Content = "creator.tools.group.content";
constexpr Place InOrder[] = {{"quizzes", Activities}, {"objectives", Activities}, {"hunts", Activities},
                             {"scoring", Activities}, {"players", People},        {"characters", People},
                             {"dialogues", People},   {"points", Places},         {"zones", Places},
                             {"ground", Places},      {"atmosphere", Places},     {"library", Content},
                             {"items", Content},      {"documents", Content},     {"presentation", Content},
                             {"kit", Content},        {"objects", Content}};
constexpr std::string_view HostOrder[] = {"players",   "results", "quizzes", "dialogues",
                                          "notebooks", "reading", "places"};

const Place* PlaceOf(std::string_view id) { return std::ranges::find(InOrder, id, &Place::id); }

PerRun<NamedList<QueltEditRail::Tool>> tools;
PerRun<NamedList<QueltCreatorHud::Tool>> hostTools;
PerRun<Ref<CreatorLauncher>> toolsCard, hostCard;

bool Safe(const std::function<bool()>& question);

void Open(const QueltEditRail::Tool& tool) {
  const std::string id = tool.id;
  const std::function<bool()> isOpen = tool.isOpen;
  const Action<> press = tool.press;
  press();
  if (Safe(isOpen)) (*QueltEditRail::Opened)(id);
}

std::vector<CreatorLauncher::Item> Items() {
  std::vector<QueltEditRail::Tool> sorted(*tools);
  std::ranges::stable_sort(sorted, {}, [](const QueltEditRail::Tool& tool) { return PlaceOf(tool.id); });
  std::vector<CreatorLauncher::Item> items;
  for (const auto& tool : sorted) {
    const Place* place = PlaceOf(tool.id);
    const std::string_view group = place == std::end(InOrder) ? Content : place->group;
    items.push_back({tool.id, tool.icon, std::string(group), tool.labelKey, tool.lineKey,
                     Action<>([tool] { Open(tool); }), tool.isOpen, tool.count});
  }
  return items;
}

// One tool that fails must not take the others with it.
bool Safe(const std::function<bool()>& question) {
  try {
    return question && question();
  } catch (...) {
    LogEscaped("[QueltEditRail] A tool", std::current_exception());
    return false;
  }
}

bool Offered(const QueltCreatorHud::Tool& tool) {
  return QueltCreatorNet::Online() && (!tool.shown || Safe(tool.shown));
}

std::vector<CreatorLauncher::Item> HostItems() {
  std::vector<QueltCreatorHud::Tool> sorted;
  std::ranges::copy_if(*hostTools, std::back_inserter(sorted), Offered);
  std::ranges::stable_sort(sorted, {},
                           [](const QueltCreatorHud::Tool& tool) { return std::ranges::find(HostOrder, tool.id); });
  std::vector<CreatorLauncher::Item> items;
  for (const auto& tool : sorted)
    items.push_back({tool.id, tool.icon, {}, tool.labelKey, tool.lineKey, tool.press, tool.isOpen, {}});
  return items;
}

template <class T>
bool AnyOpen(const std::vector<T>& all, const Ref<CreatorLauncher>& card) {
  return (card && card->IsShown()) || std::ranges::any_of(all, [](const T& tool) { return Safe(tool.isOpen); });
}

void Toggle(Ref<CreatorLauncher>& card, Hud::Bar bar, std::string name, std::string_view titleKey,
            CreatorLauncher::Items items) {
  Node* button = Hud::Find(bar, ButtonName);
  if (!button) return;
  if (!card) {
    card = CreatorLauncher::Make(std::move(name), titleKey);
    if (bar == Hud::Bar::Rail) (*QueltEditRail::LauncherBuilt)(*card);
  }
  const auto side = bar == Hud::Bar::Rail ? CreatorLauncher::Side::Right : CreatorLauncher::Side::Below;
  card->Toggle(*button->Get<Box>(), side, std::move(items));
}

}  // namespace

void QueltEditRail::Add(Tool tool) {
  QueltOnePanel::Add(
      {tool.id, [open = tool.isOpen] { return Safe(open); }, tool.close, std::string(QueltOnePanel::Tools)});
  tools->Put(std::move(tool));
}

void QueltEditRail::OpenTool(std::string_view id) {
  auto tool = std::ranges::find(*tools, id, &Tool::id);
  if (tool == tools->end() || Safe(tool->isOpen)) return;
  Open(*tool);
}

void QueltEditRail::CloseTool(std::string_view id) {
  auto tool = std::ranges::find(*tools, id, &Tool::id);
  if (tool != tools->end() && Safe(tool->isOpen)) tool->close();
}

void QueltEditRail::ToggleLauncher() {
  Toggle(*toolsCard, Hud::Bar::Rail, "QueltCreatorTools", "creator.tools.title", &Items);
}

void QueltEditRail::Boot() {
  Hud::Add(Hud::Bar::Rail, {.name = ButtonName,
                            .icon = "apps",
                            .tipKey = "creator.tools.tip",
                            .press = &QueltEditRail::ToggleLauncher,
                            .shown = [] { return CreatorMarkers::Editing() && !tools->empty(); },
                            .lit = [] { return AnyOpen(*tools, *toolsCard); }});
}

void QueltCreatorHud::Add(Tool tool) { hostTools->Put(std::move(tool)); }

void QueltCreatorHud::ToggleLauncher() {
  Toggle(*hostCard, Hud::Bar::Top, "QueltRoomTools", "room.tools.title", &HostItems);
}

void QueltCreatorHud::Boot() {
  Hud::Add(Hud::Bar::Top, {.name = ButtonName,
                           .icon = "apps",
                           .tipKey = "room.tools.tip",
                           .press = &QueltCreatorHud::ToggleLauncher,
                           .shown = [] { return std::ranges::any_of(*hostTools, Offered); },
                           .lit = [] { return AnyOpen(*hostTools, *hostCard); }});
}

}  // namespace Quelt::Creator
