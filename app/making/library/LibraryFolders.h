#pragma once
#include <map>
#include <string>
#include <vector>

#include "app/making/library/LibraryItem.h"
#include "app/making/library/LibraryNames.h"

namespace Quelt::Library {

// The folders of a library and how much is in them. The backend knows only those that hold files; the others are kept
// on this device.
class LibraryFolders {
 public:
  void Open(const std::string& person);
  void Count(const std::vector<LibraryItem>& files);  // anew, when it is next asked

  std::vector<std::string> All();                              // sorted
  std::vector<std::string> Children(std::string_view parent);  // by their last part
  bool Exists(std::string_view path);
  int CountIn(std::string_view path);
  int CountWithin(std::string_view path);
  int CountLoose(LibraryNames::Kind kind);

  // Folders kept on this device.
  void Add(const std::string& path);
  void Remove(std::string_view path);  // with all below it
  void Rename(std::string_view from, std::string_view to);
  void DropFilled();  // files say by now that they are there

 private:
  struct Folder {
    std::string path;
    int in = 0, within = 0;
  };
  void Build();
  Folder& Place(const std::string& path);
  const Folder* Find(std::string_view path);
  void Save();

  std::string key_;
  std::vector<std::string> own_;
  const std::vector<LibraryItem>* files_ = nullptr;
  std::map<std::string, Folder> tree_;  // by their path in capitals
  std::map<LibraryNames::Kind, int> loose_;
  bool built_ = false;
};

}  // namespace Quelt::Library
