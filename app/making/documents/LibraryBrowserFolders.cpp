/*
 * Draws the folder part of a document list and carries out moves, deletions and picking for one
 * document or many. Folder tiles, the breadcrumb and their menus change the browser's open folder,
 * scope and picks, while the folders themselves are kept by QueltOrganizer under the section's
 * kind. Menus and prompts answer through callbacks, and deletions run as coroutines that wait for
 * a confirmation first. Handlers here change the state or the organizer first and redraw
 * afterwards, so that the list is drawn from the new state.
 */
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "base/Text.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Screen.h"

// Folders of the library's lists, and what is done with many documents at once.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPopup;
using UI::QueltPrompt;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr int LongestName = 60;
constexpr float TileHeight = 64, TileGap = 14;

// Gives true for an explicit yes and false for every other answer. The texts are taken by value,
// so the coroutine owns them while the popup is open.
Task<bool> AskDelete(std::string title, std::string body) {
  const std::string yes = QueltLoc::Get("common.delete"), no = QueltLoc::Get("common.cancel");
  const UI::Answer answer =
      co_await QueltPopup::Ask({.title = title, .message = body, .confirm = yes, .cancel = no, .destructive = true});
  co_return answer == UI::Answer::Yes;
}

// On phones, it takes the place of the row at the top.
void ShowPickBar(Node& bar, bool on) {
  // On phones the bar and its sibling "Head" are switched in opposite directions, so one of the
  // two shows at a time. The bar's parent must already have a child of that name there.
  bar.SetActive(on);
  if (UI::QueltPhoneSize::IsPhone()) bar.parent()->Child("Head")->SetActive(!on);
}

}  // namespace

// Without a mouse there is no pointer position, so menus open at the middle of the screen: 960,
// 540 on a screen of 1920 by 1080.
Vector2 LibraryBrowser::Pointer() { return Mouse::Current() ? Mouse::Pointer() : Screen::Size() / 2; }

// ---- folders

void LibraryBrowser::Breadcrumb() {
  Box& row = CreatorUI::Row(*body_, "Crumb", 8, 36);
  WayBack::Add(row, setup_.titleKey, {this, [this] {
                                        folder_.clear();
                                        Redraw(true);
                                      }});
  CreatorUI::Icon(row, "folder", 20, ColorRole::TextSecondary);
  Label& name = CreatorUI::Words(row, folder_, TextRole::BodyStrong);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, 10, 36, 1);
  CreatorUI::IconButton(row, "More", "more_horiz", "list.folder.more.tip",
                        {this, [this] { QueltContextMenu::Open(Pointer(), FolderMenu(folder_)); }}, ControlSize::Small);
}

// Draws the tiles above the documents. A search narrows the folders by name, and when none is left
// nothing is drawn and the result is false.
bool LibraryBrowser::Folders() {
  std::vector<std::string> names = QueltOrganizer::Folders(setup_.kind);
  if (Searching()) std::erase_if(names, [&](const std::string& name) { return !CreatorUI::Finds(name, search_); });
  if (names.empty()) return false;
  Box& grid = CreatorUI::Grid(*body_, "Folders", {setup_.cell.x, TileHeight}, TileGap);
  for (const std::string& name : names) FolderTile(grid, name);
  // The heading for documents without a folder is drawn when at least one such document passes the
  // scope and the filters. While searching it is left out.
  const bool loose = !Searching() && std::ranges::any_of(items_, [&](const Item& item) {
    return InScope(item) && Passes(item) && QueltOrganizer::FolderOf(setup_.kind, item.id).empty();
  });
  if (loose) Factory::Size(CreatorUI::Overline(*body_, "list.noFolder"), -1, 26, 1);
  return true;
}

void LibraryBrowser::FolderTile(Node& grid, const std::string& name) {
  Box& tile = CreatorUI::Card(grid, "Folder_" + name, ColorRole::SurfaceRaised, 14, 0, 0);
  const bool isPhone = UI::QueltPhoneSize::IsPhone();  // its button reaches to the edge there
  Factory::Row(tile, isPhone ? 8 : 12, {isPhone ? 10.0f : 14.0f, isPhone ? 0.0f : 8.0f, 8, 8});
  CreatorUI::Icon(tile, "folder", 26, ColorRole::TextSecondary);
  Box& words = CreatorUI::Column(tile, "Words", 0);
  CreatorUI::Words(words, name, TextRole::BodyStrong).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // Counted with the same scope and filter tests as the heading for loose documents, so a folder
  // of ten may show 3 while a filter is on.
  const auto count = std::ranges::count_if(items_, [&](const Item& item) {
    return InScope(item) && Passes(item) && QueltOrganizer::FolderOf(setup_.kind, item.id) == name;
  });
  CreatorUI::Words(words, std::to_string(count), TextRole::Caption, ColorRole::TextMuted);
  Box& quiet = Factory::Rect(tile, "Quiet");
  Factory::Row(quiet, 0, {}, Align::MiddleRight);
  Factory::Size(quiet, isPhone ? -1 : 36, 36, 0);
  Group& group = quiet.node().Add<Group>();
  // The name is captured by value, because it refers to an element of a local list in Folders that
  // is gone by the time someone clicks.
  const auto openMenu = [this, name](Vector2 at) { QueltContextMenu::Open(at, FolderMenu(name)); };
  CreatorUI::IconButton(quiet, "More", "more_horiz", "list.folder.more.tip",
                        {this, [openMenu] { openMenu(Pointer()); }}, ControlSize::Small);
  tile.node()
      .Add<::Button>([&](::Button& made) {
        made.target = tile.node().Get<Image>();
        made.tinted = false;
      })
      .clicked.Listen(this, [this, name] {
        // The search ends before the folder opens, so that its contents are seen and not the
        // results of the search.
        EndSearch();
        folder_ = name;
        Redraw(true);
      });
  UI::QueltCardFeel::On(tile, tile.node().Get<Image>(), &group).menu = {this, openMenu};
}

// The breadcrumb passes folder_ itself as the name. The callbacks therefore hold copies: clearing
// folder_ on deletion would otherwise empty the name before the organizer gets it.
LibraryBrowser::Menu LibraryBrowser::FolderMenu(const std::string& name) {
  using Entry = QueltContextMenu::Item;
  const auto remove = [this, name] {
    QueltPopup::Ask(QueltLoc::Get("list.folder.delete.title"), QueltLoc::Get("list.folder.delete.body", {name}),
                    QueltLoc::Get("common.delete"), QueltLoc::Get("common.cancel"),
                    {this,
                     [this, name] {
                       // When the open folder is the one being deleted, the list goes back to the
                       // top level; any other open folder stays open.
                       if (folder_ == name) folder_.clear();
                       QueltOrganizer::DeleteFolder(setup_.kind, name);
                       Redraw(true);
                     }},
                    {}, true);
  };
  return {Entry::Keyed("list.folder.rename", "edit", {this, [this, name] { AskFolder(name); }}),
          Entry::Keyed("list.folder.delete", "delete", {this, remove}, true)};
}

// An empty current name means a new folder, any other a rename. What done does, such as moving
// documents into the folder, applies to new folders alone; a rename ignores it.
void LibraryBrowser::AskFolder(const std::string& current, Action<const std::string&> done) {
  const bool renames = !current.empty();
  QueltPrompt::Ask(QueltLoc::Get(renames ? "list.folder.rename" : "list.folder.new"), "",
                   {{.labelKey = "list.folder.name", .value = current, .limit = LongestName}},
                   renames ? "common.ok" : "common.create",
                   [kind = setup_.kind, current](const QueltPrompt::Values& values) {
                     const std::string name = Text::Trim(values[0]);
                     if (name.empty()) return QueltLoc::Get("list.folder.name.needed");
                     // A folder may be renamed to its own name in other case, so "props" to
                     // "Props" passes, but "props" is refused for another folder if "Props"
                     // exists.
                     const bool taken = !Text::EqualIgnoringCase(name, current) &&
                                        std::ranges::any_of(QueltOrganizer::Folders(kind), [&](const auto& known) {
                                          return Text::EqualIgnoringCase(known, name);
                                        });
                     return taken ? QueltLoc::Get("list.folder.name.taken") : std::string();
                   },
                   {this, [this, current, done](const QueltPrompt::Values& values) {
                      // Trimmed again, since the check looked at a trimmed copy and the prompt
                      // hands over what was typed.
                      const std::string name = Text::Trim(values[0]);
                      if (current.empty()) {
                        if (!done) {  // then it is looked for among the others
                          EndSearch();
                          favouritesOnly_ = false;
                          folder_.clear();
                          // A list that shows the scene's own documents has no folders, so it
                          // switches to the other scope, where the new one can be seen.
                          if (!UsesFolders()) scope_ = Scope::Other;
                        }
                        // The folder is added before done runs, so it is known when documents are
                        // moved into it.
                        QueltOrganizer::AddFolder(setup_.kind, name);
                        done(name);
                      } else if (QueltOrganizer::RenameFolder(setup_.kind, current, name) && folder_ == current) {
                        folder_ = name;
                      }
                      Redraw(false);
                    }});
}

// Each row keeps its own copy of the ids, as the caller's list may be a temporary that is gone
// before a row is chosen.
LibraryBrowser::Menu LibraryBrowser::MoveRows(const std::vector<std::string>& ids) {
  using Entry = QueltContextMenu::Item;
  Menu rows;
  const auto add = [&](const std::string& folder) {
    rows.push_back(Entry::Literal(folder, "folder", {this, [this, ids, folder] { MoveAll(ids, folder); }}));
  };
  const std::vector<std::string>& folders = QueltOrganizer::Folders(setup_.kind);
  const std::string scene = QueltOrganizer::SceneName();
  // The scene's name is offered first as long as no folder has exactly that name. With a scene
  // "Harbor" and a folder "Props" the rows are Harbor, Props, no folder, a line and new folder.
  if (!scene.empty() && std::ranges::find(folders, scene) == folders.end()) add(scene);
  for (const std::string& folder : folders) add(folder);
  rows.push_back(Entry::Keyed("list.noFolder", "folder_open", {this, [this, ids] { MoveAll(ids, ""); }}));
  rows.push_back(Entry::Line());
  const Action<const std::string&> move{this, [this, ids](const std::string& name) { MoveAll(ids, name); }};
  rows.push_back(Entry::Keyed("list.folder.new", "create_new_folder", {this, [this, move] { AskFolder("", move); }}));
  return rows;
}

void LibraryBrowser::MoveAll(const std::vector<std::string>& ids, const std::string& folder) {
  for (const std::string& id : ids) QueltOrganizer::Move(setup_.kind, id, folder);
  QueltToasts::ShowKeyWith(folder.empty() ? "list.moved.none" : "list.moved", ToastKind::Success,
                           {static_cast<int64_t>(ids.size()), folder});
  // SetPicking redraws by itself, so either way the list is redrawn once here. A move also ends
  // picking and drops the picks.
  if (picking_)
    SetPicking(false);
  else
    Redraw(false);
}

// ---- many at once

void LibraryBrowser::PickBar(Node& page) {
  const auto icon = [](const char* name) { return UI::QueltPhoneSize::IsPhone() ? "" : name; };  // words need the room
  Box& bar = CreatorUI::Row(page, "Picked", 10, 44);
  pickBar_ = bar;
  Label& count = CreatorUI::Words(bar, "", TextRole::BodyStrong);
  Factory::Size(count, -1, 44, 1);
  pickCount_ = count;
  CreatorUI::Button(bar, "list.pick.all", ButtonVariant::Ghost, "",
                    {this,
                     [this] {
                       // Adds what is shown now to the earlier picks, so documents picked under
                       // another filter stay picked. The set absorbs duplicates.
                       for (const Item& item : Shown()) picked_.insert(item.id);
                       Redraw(false);
                     }},
                    ControlSize::Small);
  CreatorUI::Button(bar, "list.move", ButtonVariant::Secondary, icon("drive_file_move"),
                    {this,
                     [this] {
                       if (picked_.empty())
                         QueltToasts::ShowKey("list.pick.none");
                       else
                         QueltContextMenu::Open(Pointer(), MoveRows(Picked()));
                     }},
                    ControlSize::Small);
  CreatorUI::Button(bar, "common.delete", ButtonVariant::Secondary, icon("delete"),
                    {this, [this] { DeletePicked().Forget(); }}, ControlSize::Small);
  CreatorUI::Button(bar, "common.done", ButtonVariant::Secondary, icon("check"), {this, [this] { SetPicking(false); }},
                    ControlSize::Small);
  if (UI::QueltPhoneSize::IsPhone()) {
    QueltLibrary::CloseGap(bar);
    // First among its siblings, so on phones it stands where the hidden row at the top was.
    bar.node().SetIndex(0);
  }
  // A bar that is built while picking is on has to appear at once, so the current state is applied
  // here and not just in SetPicking.
  ShowPickBar(bar.node(), picking_);
}

// Leaving the mode forgets the picks, so the next round starts empty. The button and the bar are
// checked first, as they may not exist.
void LibraryBrowser::SetPicking(bool on) {
  picking_ = on;
  if (!on) picked_.clear();
  if (pickButton_) pickButton_->SetSelected(on && !UI::QueltPhoneSize::IsPhone());
  if (pickBar_) ShowPickBar(pickBar_->node(), on);
  if (pickBar_ && on) UI::QueltMotion::FadeIn(&pickBar_->node().Need<Group>());  // the window makes room for it
  Redraw(false);
}

void LibraryBrowser::TogglePick(const std::string& id) {
  // erase gives the number removed: 1 means it was picked and now is not, 0 means it was not and
  // gets inserted.
  if (!picked_.erase(id)) picked_.insert(id);
  Redraw(false);
}

Task<> LibraryBrowser::DeleteOne(std::string id) {
  const Item* item = Find(id);
  if (item && co_await AskDelete(QueltLoc::Get("list.delete.title"), QueltLoc::Get("list.delete.one", {item->name})))
    co_await setup_.erase(id);
}

Task<> LibraryBrowser::DeletePicked() {
  if (!setup_.erase) co_return;
  std::vector<std::string> ids;
  // Goes through the items and not the picks, so ids that are no longer listed and documents that
  // may not be deleted drop out. With five picked and two of them protected, the question speaks
  // of three. The ids are collected before the first wait, so later changes to the picks don't
  // alter what was agreed to.
  for (const Item& item : items_) {
    if (picked_.contains(item.id) && item.canDelete) ids.push_back(item.id);
  }
  if (ids.empty()) {
    QueltToasts::ShowKey("list.pick.none");
    co_return;
  }
  const auto count = static_cast<int64_t>(ids.size());
  // Declining leaves the mode and the picks as they were.
  if (!co_await AskDelete(QueltLoc::Get("list.delete.title"), QueltLoc::Get("list.delete.many", {count}))) co_return;
  int64_t kept = 0;
  // One at a time, each waiting for the one before. Every false adds one: results of true, false,
  // true give kept = 1, and the warning names that number.
  for (const std::string& id : ids) kept += !co_await setup_.erase(id);
  if (kept) QueltToasts::ShowKeyWith("list.delete.kept", ToastKind::Warning, {kept});
  SetPicking(false);
}

}  // namespace Quelt::Creator
