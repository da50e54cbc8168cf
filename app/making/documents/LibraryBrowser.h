#pragma once
#include <set>

#include "app/interface/panels/CreatorUI.h"
#include "app/making/documents/LazyGrid.h"
#include "base/Task.h"

namespace Quelt::Creator {

// The list of a kind of documents: cards in folders, with search, filters, favourites, and what can be done with one or
// many. A section says what there is and how a card looks; it keeps the browser, which remembers how one left it.
class LibraryBrowser final : public Object {
 public:
  struct Item {
    std::string id, name, sub;                   // sub: its sort, such as "pdf"
    bool canDelete = true, canDuplicate = true;  // it is the person's own
  };
  using Menu = std::vector<QueltContextMenu::Item>;
  struct Setup {
    std::string kind, titleKey;
    std::string newKey, newTipKey, newIcon = "add";  // without a key there is no button
    Action<> make;
    std::function<void(Node& row)> head = {};  // further buttons beside that for a new one
    bool scoped = true;                        // in a scene its own documents come first
    std::string emptyIcon, emptyTitleKey, emptyHintKey, loadingKey;
    Action<const std::string&> use = {};       // one that nothing uses, in the scene that is being edited
    std::function<std::vector<Item>()> items;  // in the order in which they were edited
    std::function<bool()> read, failing = [] { return false; };
    std::vector<std::string> subs = {};
    std::string subKey = {};  // "docs.filter.": with a sub behind it, its name
    std::function<bool(const Item&, std::string_view sub)> isSub = {};  // where an item is of several sorts
    std::function<Box&(Node& place, const std::string& id)> card;
    Vector2 cell{296, 150};
    Action<const std::string&> open, duplicate = {};
    std::function<Task<bool>(std::string id)> erase = {};  // whether it is gone
    std::function<Menu(const std::string& id)> menu = {};
  };
  explicit LibraryBrowser(Setup setup);
  void Build(Node& page);
  bool Renew();                        // shows what there is now; false when it has to be built for that
  void Reveal(const std::string& id);  // the next time it is built, this one is in view
  void Redraw(bool animate);

 private:
  enum class Scope { Here, Other };
  enum class Sort { Edited, Used, Name };

  // ---- what is shown
  bool Searching() const { return !search_.empty(); }
  bool Scoped() const;
  bool UsesFolders() const { return scope_ == Scope::Other || !Scoped(); }
  bool InScope(const Item& item) const;
  bool Passes(const Item& item) const;
  std::vector<Item> Shown() const;
  const Item* Find(std::string_view id) const;

  // ---- how it looks
  void Adopt();
  void EmptyLibrary(Node& page);
  void Bar(Node& page);
  void OfferFilters(size_t listed);
  void SayWhatIsMissing();
  void Nothing();
  Box& Card(Node& place, const Item& item);
  Menu CardMenu(const Item& item);
  void Search(const std::string& typed);
  void EndSearch();  // who opens a folder, another list or the window wants to see what is there
  Task<> RedrawSoon();
  void OnOrganized();
  static Task<> ShowUsage(std::string kind, std::string id, std::string name, Action<const std::string&> useHere);

  // ---- folders, and many at once
  void Breadcrumb();
  bool Folders();  // whether there are any
  void FolderTile(Node& grid, const std::string& name);
  Menu FolderMenu(const std::string& name);
  void AskFolder(const std::string& current, Action<const std::string&> done = {});
  Menu MoveRows(const std::vector<std::string>& ids);
  void MoveAll(const std::vector<std::string>& ids, const std::string& folder);
  void PickBar(Node& page);
  void SetPicking(bool on);
  void TogglePick(const std::string& id);
  std::vector<std::string> Picked() const { return {picked_.begin(), picked_.end()}; }
  Task<> DeletePicked();
  Task<> DeleteOne(std::string id);
  static Vector2 Pointer();

  Setup setup_;
  std::vector<Item> items_;
  Scope scope_ = Scope::Here;
  Sort sort_ = Sort::Edited;
  std::string folder_, search_, sub_, lastView_;
  bool scopeChosen_ = false, favouritesOnly_ = false, picking_ = false;
  std::set<std::string> picked_;
  int typed_ = 0;
  Ref<Box> body_, pickBar_;
  Ref<Label> pickCount_;
  Ref<ScrollView> scroll_;
  Ref<TextField> searchField_;
  Vector2 left_;  // where its list was
  Ref<QueltButton> tabs_[2], pickButton_, favouritesButton_;
};

}  // namespace Quelt::Creator
