#pragma once
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/making/library/AssetCards.h"

namespace Quelt::UI {

// What people can do with their files and folders. Each says what came of it; lists hear of it from the library.
class AssetActions {
 public:
  using Menu = std::vector<QueltContextMenu::Item>;

  // ---- a file
  static Menu ForFile(const LibraryItem& item, Own<Sprite> picture);
  static void Look(const LibraryItem& item, Own<Sprite> picture);
  static void Get(const LibraryItem& item, Action<> then = {});  // onto this device
  static void Keep(const LibraryItem& item);                     // in the toolbox
  static void Rename(const LibraryItem& item);
  static void Replace(const LibraryItem& item);
  static Task<> Move(LibraryItem item, std::string folder);  // an empty one: out of every folder
  static Task<> Delete(LibraryItem item);

  // ---- a folder
  static Menu ForFolder(const std::string& path);
  static void AskFolderName(const std::string& parent, Action<const std::string&> made);
  static void NewFolder(const std::string& parent, bool seen);  // seen: the page shows what is in the parent
  static void RenameFolder(const std::string& path);
  static void MoveFolder(const std::string& path, const std::string& into);
  static Task<> DeleteFolder(std::string path);
  // Describes what is wrong with a name; empty for nothing. The folder that has the allowed path may keep its name.
  static std::string FolderNameProblem(const std::string& parent, const std::string& name,
                                       const std::string& allowed = {});

  static inline PerRun<Event<const std::string&>> Opened;  // a folder was chosen, to be shown
  // A folder is somewhere else now; without a place it is gone, and its parent stands for it.
  static inline PerRun<Event<const std::string&, const std::string&>> FolderMoved;

 private:
  static void Download(const LibraryItem& item, const Action<>& then, bool ask);
  static void Shelve(const LibraryItem& item);
  static void Unshelve(const std::string& link);
  static Task<> Change(LibraryItem item, Library::MediaLibrary::Change change, std::string done);
  static Menu Targets(const LibraryItem& item);
  static Menu Targets(const std::string& folder);
  using Choose = std::function<void(const std::string&)>;
  static void AddFolders(Menu& menu, const std::string& parent, const std::string& current, const std::string& without,
                         const Choose& choose);
  static Task<> Relocate(std::string from, std::string to, std::string doneKey);
};

}  // namespace Quelt::UI
