/*
 * Turns the names that steps use into boxes on the screen. A name is first translated by the
 * table, then looked for from canvas to canvas, parents before their children, and the box found
 * is remembered under the name that was asked for. Whoever asks gets null or an empty list while
 * nothing fitting is shown, and may ask again in the next frame. The chat and the picture viewer
 * have their own helpers, which also close them.
 */
#include "app/classroom/tours/TourTargets.h"

#include <map>

#include "app/classroom/tours/QueltCoach.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "app/together/chat/ChatManager.h"
#include "base/Text.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Clock.h"

namespace Quelt::Tutorial {

namespace {

// Names that steps use for parts of the interface, with the paths of these parts. A test walks through all tours and
// finds wrong ones.
constexpr std::pair<std::string_view, std::string_view> Names[] = {
    {"ToolRail/EditMode", "ToolRail/Edit"},
    {"QueltHud/TopBar/Home", "UpperMenu/Home"},
    {"QueltHud/TopBar/ResetPosition", "UpperMenu/Place"},
    {"QueltHud/TopBar/Settings", "TopBar/Settings"},
    {"QueltHud/TopBar/Mute", "TopBar/MicMute"},
    {"QueltHud/TopBar/Unmute", "TopBar/MicUnmute"},
    {"Save", "SceneState"},
    {"Microphone", "settings.microphone"},
    {"Done", "common.done"},
};

// The whole name must match. Others pass unchanged, so "Undo" stays "Undo" while "Save" becomes
// "SceneState".
std::string_view NameOf(std::string_view called) {
  const auto* found = std::ranges::find(Names, called, &std::pair<std::string_view, std::string_view>::first);
  return found == std::end(Names) ? called : found->second;
}

// "Head/Close" is any "Close" right below a "Head".
bool Ends(const Node* node, std::string_view path) {
  // Compares from the last part upwards. For "ToolRail/Edit" the node must be "Edit" and its
  // parent "ToolRail"; what is above that doesn't matter. If the parents run out before the path
  // does, it is no match.
  for (; node; node = node->parent()) {
    const size_t slash = path.rfind('/');
    if (node->name != path.substr(slash == path.npos ? 0 : slash + 1)) return false;
    if (slash == path.npos) return true;
    path = path.substr(0, slash);
  }
  return false;
}

// The search starts at the node itself, so a node named like the root counts as below it.
bool IsBelow(const Node* node, std::string_view root) {
  while (node && node->name != root) node = node->parent();
  return node != nullptr;
}

template <class Test>
Box* FirstBelow(const Node& node, const Test& test) {
  // An inactive node hides its whole branch. One that merely fails the test doesn't: its children
  // are still searched.
  if (!node.active()) return nullptr;
  if (Box* box = node.Get<Box>(); box && test(node) && TourTargets::Drawn(node)) return box;
  for (const Node* child : node.children()) {
    if (Box* found = FirstBelow(*child, test)) return found;
  }
  return nullptr;
}

template <class Test>
Box* First(const Test& test) {
  for (const Canvas* canvas : Canvas::Sorted()) {
    if (!canvas->ActiveAndEnabled()) continue;  // one in another may be all that shows, as that of a picture
    if (Box* found = FirstBelow(canvas->node(), test)) return found;
  }
  return nullptr;
}

// The box that was found last. Looking for it takes a while, so it isn't done in every frame.
struct Spot {
  Ref<Box> box;
  double nextLook = 0;
};

template <class Test>
Box* Remembered(const std::string& key, const Test& test) {
  constexpr double Every = 0.25;  // seconds
  static PerRun<std::map<std::string, Spot>> spots;
  Spot& spot = (*spots)[key];
  // A remembered box is checked for being visible, not for its name again. Once it is hidden or
  // gone, the search starts over.
  if (spot.box && spot.box->node().shown() && TourTargets::Drawn(spot.box->node())) return spot.box.Get();
  // Until the next look is due the answer is null. If a search at 10.00 finds nothing and the box
  // appears at 10.05, it is found from 10.25 on.
  if (Clock::RealTime() < spot.nextLook) return nullptr;
  spot.nextLook = Clock::RealTime() + Every;
  spot.box = First(test);
  return spot.box.Get();
}

}  // namespace

TourTargets::Boxes TourTargets::Ui(const std::vector<std::string_view>& paths) {
  Boxes shown;
  for (const std::string_view path : paths) {
    if (Box* box = FindUi(path)) shown.push_back(box);
  }
  return shown;
}

Box* TourTargets::FindUi(std::string_view path) {
  const std::string_view name = NameOf(path);
  // The coach is left out, or a step could point at a part of the coach itself.
  return Remembered(std::string(path),
                    [name](const Node& node) { return Ends(&node, name) && !node.Above<QueltCoach>(); });
}

Box* TourTargets::Under(std::string_view root, std::string_view leaf) {
  const std::string_view name = NameOf(leaf);
  return Remembered(std::string(root) + " > " + std::string(leaf),
                    [root, name](const Node& node) { return node.name == name && IsBelow(&node, root); });
}

void TourTargets::Press(Box* button) {
  if (Button* found = button ? button->node().Get<Button>() : nullptr) found->clicked();
}

bool TourTargets::Drawn(const Node& node) {
  constexpr float Faint = 0.05f;
  // One disabled canvas anywhere above is enough to hide the node.
  for (const Node* at = &node; at; at = at->parent()) {
    if (const Canvas* canvas = at->Get<Canvas>(); canvas && !canvas->enabled()) return false;
  }
  return Group::Of(node).alpha >= Faint;
}

// ---- chat and pictures

bool TourTargets::ChatOpen() { return ChatManager::IsOpen(); }

Box* TourTargets::ChatPanel() {
  const Node* card = ChatManager::Card();
  return card ? card->Get<Box>() : nullptr;
}

void TourTargets::CloseChat() {
  // Toggle would open a chat that is closed, hence the question first.
  if (ChatOpen()) ChatManager::Toggle();
}

Box* TourTargets::ViewerWindow() {
  // The window is found by its close button: the parent of "Close" is "Head", and the parent of
  // that is the window.
  const Box* close = FindUi("Head/Close");
  const Node* head = close ? close->node().parent() : nullptr;
  return head && head->parent() ? head->parent()->Get<Box>() : nullptr;
}

void TourTargets::CloseViewer() {
  if (ViewImageOnClickManager::IsOpen()) ViewImageOnClickManager::Instance->Close();
}

}  // namespace Quelt::Tutorial
