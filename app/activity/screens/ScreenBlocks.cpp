/*
 * Gives scripts their blocks for screens: commands that show something, a trigger for a message
 * that was seen, and the dropdown lists from which screens and contents are chosen. A list offers
 * strings, and the chosen one comes back to a command, which finds the screen by its id and reads
 * the content with ContentOf. AllContents writes the strings that ContentOf takes apart, so the
 * two must agree on prefixes and colons. RegisterScreenBlocks sets up the lists first, then the
 * commands and the trigger.
 */
#include "app/activity/screens/ScreenBlocks.h"

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/screens/QueltScreenNotices.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/nodes/UseWords.h"

namespace Quelt::Creator {

using Flow = CreatorFlowBlocks;
using UI::QueltLoc;

namespace {

constexpr std::string_view OwnContent = "own", Blank = "blank", List = "list:", Picture = "pic:";
constexpr const char *Screens = "creator.screens", *Contents = "creator.screen_contents";

// ---- what they do

QueltObjectScreen* ScreenFor(const char* block, const std::string& screen) {
  // A screen that isn't found is reported under the name of the block, and the null makes the
  // command do nothing more.
  QueltObjectScreen* found = QueltObjectScreen::Get(screen);
  if (!found) Flow::Missing(block, "no such screen in this scene.");
  return found;
}

// None: the screen's own.
std::optional<ScreenContent> ContentOf(const std::string& value) {
  if (value == Blank) return ScreenContent();
  if (value.starts_with(Picture)) return ScreenContent::OfPicture(value.substr(Picture.size()));
  // The search starts behind the prefix, whose own colon would otherwise be found.
  // "list:points:team:2" gives the source "points" and the target "team:2": only the first colon
  // divides, so the id of a source must not contain one.
  const size_t target = value.find(':', List.size());
  // "own" isn't tested by name: it ends here like any other value that fits no form, and means the
  // screen's own content.
  if (!value.starts_with(List) || target == std::string::npos) return {};
  ScreenContent list;
  list.kind = ScreenContent::List;
  list.source = value.substr(List.size(), target - List.size());
  list.target = value.substr(target + 1);
  return list;
}

void Show(ScriptRun run, std::optional<Choice> content, Choice screen, std::optional<Choice> audience) {
  if (QueltObjectScreen* found = ScreenFor("Show on screen", screen))
    found->Show(ContentOf(content.value_or(Choice())), Flow::PlayersOrAll(audience, run));
}

void ShowText(ScriptRun run, std::string text, Choice screen, std::optional<Choice> audience) {
  if (QueltObjectScreen* found = ScreenFor("Show on screen", screen))
    found->ShowText(text, Flow::PlayersOrAll(audience, run));
}

void Grow(ScriptRun run, Choice screen, std::optional<Choice> audience) {
  if (QueltObjectScreen* found = ScreenFor("Enlarge the picture", screen))
    found->GrowFor(Flow::PlayersOrAll(audience, run));
}

void Message(ScriptRun run, Choice screen, std::optional<std::string> title, std::string message,
             std::optional<Choice> audience) {
  if (QueltObjectScreen* found = ScreenFor("Message on a screen", screen))
    QueltScreenNotices::Send(*found, title.value_or(""), message, Flow::PlayersOrAll(audience, run));
}

// The event brings the id of whichever screen was reached, so each trigger compares it with the
// screen chosen in its block, which it reads once when it is made.
class MessageSeen final : public FeatureTrigger {
 public:
  explicit MessageSeen(BlockParameters& inputs) : screen_(inputs.GetDropdown("screen")) {}

 private:
  void Hook() override { Hear(*QueltScreenNotices::Seen, &MessageSeen::OnSeen); }
  void OnSeen(const std::string& screen) {
    if (screen == screen_) Fire();
  }
  std::string screen_;
};

// ---- lists

// The pictures that the makers of the scene have put on screens and cards.
std::vector<std::string> Pictures() {
  std::vector<std::string> all;
  const auto add = [&](const std::vector<std::string>& links) {
    for (const std::string& link : links) {
      // A link used in several places is listed once, where it first appears: screens come before
      // cards.
      if (!link.empty() && !std::ranges::count(all, link)) all.push_back(link);
    }
  };
  for (const QueltObjectScreen* screen : QueltObjectScreen::Present()) add(screen->block().content.pictures);
  for (const QueltInfo* card : QueltInfo::Present()) add(card->block().pictures);
  return all;
}

// Not sorted, unlike the screens: the screen's own content and the blank one stay on top, followed
// by the lists and then the pictures.
std::vector<NamedRecord> AllContents() {
  std::vector<NamedRecord> all{{std::string(OwnContent), QueltLoc::Get("flow.screens.own")},
                               {std::string(Blank), QueltLoc::Get("flow.screens.blank")}};
  for (const ScreenLists::Source& source : *ScreenLists::All) {
    for (const std::string& target : source.targets())
      all.push_back({std::string(List).append(source.id).append(":").append(target),
                     QueltLoc::Get("common.labelValue", {QueltLoc::Get(source.nameKey), source.say(target)})});
  }
  // One count runs through pictures and films: a picture, a film and another picture get 1, 2 and
  // 3. The number is only in the label; the value holds the link, so a choice stays right when the
  // numbers move.
  int number = 0;
  for (const std::string& link : Pictures()) {
    const char* words = ScreenContent::IsFilm(link) ? "screens.films.item" : "screens.pictures.item";
    all.push_back({std::string(Picture) + link, QueltLoc::Get(words, {++number})});
  }
  return all;
}

std::vector<NamedRecord> AllScreens() {
  std::vector<NamedRecord> all;
  for (const QueltObjectScreen* screen : QueltObjectScreen::Present()) {
    // The id is what a command uses to find the screen again, so one without an id can't be
    // offered.
    if (!screen->Id().empty()) all.push_back({screen->Id(), screen->Name()});
  }
  return RecordLists::Sorted(std::move(all));
}

void AddLists() {
  RecordLists::Add(Screens, &AllScreens, "flow.objects.unknownScreen");
  RecordLists::Add(Contents, &AllContents, "flow.objects.unknown");
  // A changed screen can alter both lists: the first holds its name, the second its pictures.
  QueltObjectScreen::Changed->Listen(Action<>([] {
    DynamicDropdownRegistry::Changed(Screens);
    DynamicDropdownRegistry::Changed(Contents);
  }));
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](std::string_view kind, auto&) {
    // Cards add only their pictures here, so other kinds of records leave the dropdown alone.
    if (kind == QueltInfo::Kind) DynamicDropdownRegistry::Changed(Contents);
  }));
}

}  // namespace

void RegisterScreenBlocks() {
  AddLists();
  // The input names stand in the order of the function's parameters after the run. Whoever changes
  // one order must change the other.
  BlockCommandRegistry::Register("screens_show", {"content", "screen", "audience"}, &Show);
  BlockCommandRegistry::Register("screens_show_text", {"text", "screen", "audience"}, &ShowText);
  BlockCommandRegistry::Register("screens_grow", {"screen", "audience"}, &Grow);
  UseWords::Add("screens_grow", "use.look");
  BlockCommandRegistry::Register("screens_message", {"screen", "title", "message", "audience"}, &Message);
  BlockCommandRegistry::Register<MessageSeen>("trigger_screen_message_seen");
}

}  // namespace Quelt::Creator
