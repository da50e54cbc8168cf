/*
 * Merges two sources into one tree of folders, the folder that each file names and a list kept in
 * the settings of this device, and answers questions about names and counts from it. Open and
 * Count hand in the sources; changes merely clear built_, and the next question builds the tree
 * anew. The files are held by pointer, so their vector must stay in place, and Count has to follow
 * each change to it.
 */
#include "app/making/library/LibraryFolders.h"

#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Settings.h"

namespace Quelt::Library {

using Names = LibraryNames;

void LibraryFolders::Open(const std::string& person) {
  key_ = "quelt.library.folders." + person;
  own_.clear();
  built_ = false;
  const std::string kept = Settings::Text(key_);
  if (kept.empty()) return;
  Reading<std::vector<std::string>> paths = Record::Read<std::vector<std::string>>(kept);
  if (!paths) return Log::Warning("[MediaLibrary] Could not read the folders kept on this device: " + paths.why);
  for (const std::string& each : *paths) {
    const std::string path = Names::Normalize(each);
    if (path.empty() || std::ranges::any_of(own_, [&](const auto& known) { return Names::Same(known, path); }))
      continue;
    own_.push_back(path);
  }
}

void LibraryFolders::Save() {
  built_ = false;
  Settings::SetText(key_, Record::Write(own_));
  if (!Settings::Save()) Log::Warning("[MediaLibrary] Could not keep the folders on this device: the disk refuses it");
}

// ---- what there is

void LibraryFolders::Count(const std::vector<LibraryItem>& files) {
  files_ = &files;
  built_ = false;
}

// Makes missing parents too: "Trips/2024/May" brings in "Trips/2024" and "Trips". A folder already
// there has its parents, so the climb ends at it. Adding to a std::map moves no element, so the
// reference holds after the recursion.
LibraryFolders::Folder& LibraryFolders::Place(const std::string& path) {
  auto [place, fresh] = tree_.try_emplace(Text::Upper(path), Folder{path});
  if (fresh) {
    if (const std::string parent = Names::Parent(path); !parent.empty()) Place(parent);
  }
  return place->second;
}

void LibraryFolders::Build() {
  if (std::exchange(built_, true)) return;
  tree_.clear();
  loose_.clear();
  std::map<std::string_view, int> files, loose;  // most share a folder or a type with others
  if (files_) {
    for (const LibraryItem& file : *files_) file.folder.empty() ? ++loose[file.type] : ++files[file.folder];
  }
  // "AUDIO" and "SON" are two types of one kind, so their counts are added up.
  for (const auto& [type, count] : loose) loose_[Names::KindOf(type)] += count;
  for (const auto& [folder, count] : files) {
    std::string path = Names::Normalize(folder);
    if (path.empty()) continue;
    Place(path).in += count;
    // With 3 files in "Trips/2024", in grows by 3 there alone, within by 3 there and in "Trips".
    for (; !path.empty(); path = Names::Parent(path)) Place(path).within += count;
  }
  // After the files, so that their spelling of a folder stays where upper and lower case differ.
  for (const std::string& path : own_) Place(path);
}

const LibraryFolders::Folder* LibraryFolders::Find(std::string_view path) {
  Build();
  auto found = tree_.find(Text::Upper(Names::Normalize(path)));
  return found == tree_.end() ? nullptr : &found->second;
}

std::vector<std::string> LibraryFolders::All() {
  Build();
  std::vector<std::string> paths;
  for (const auto& [key, folder] : tree_) paths.push_back(folder.path);
  return paths;
}

std::vector<std::string> LibraryFolders::Children(std::string_view parent) {
  Build();
  const std::string around = Text::Upper(Names::Normalize(parent));
  const std::string before = around.empty() ? "" : around + "/";
  std::vector<std::string> children;
  // For "Trips" this reads the keys from "TRIPS/" on: "TRIPS/2024" is a child, "TRIPS/2024/MAY"
  // has a further slash and is passed over. An empty parent gives the top level.
  for (auto at = tree_.lower_bound(before); at != tree_.end() && at->first.starts_with(before); ++at) {
    if (at->first.find('/', before.size()) == std::string::npos) children.push_back(at->second.path);
  }
  std::ranges::sort(children,
                    [](const auto& a, const auto& b) { return Text::Order(Names::Leaf(a), Names::Leaf(b)) < 0; });
  return children;
}

bool LibraryFolders::Exists(std::string_view path) { return Find(path); }

int LibraryFolders::CountIn(std::string_view path) {
  const Folder* folder = Find(path);
  return folder ? folder->in : 0;
}

int LibraryFolders::CountWithin(std::string_view path) {
  const Folder* folder = Find(path);
  return folder ? folder->within : 0;
}

int LibraryFolders::CountLoose(Names::Kind kind) {
  Build();
  return loose_[kind];
}

// ---- those of this device

void LibraryFolders::Add(const std::string& path) {
  if (std::ranges::any_of(own_, [&](const auto& known) { return Names::Same(known, path); })) return;
  own_.push_back(path);
  Save();
}

void LibraryFolders::Remove(std::string_view path) {
  // An empty path clears the whole list, as Within takes it to hold everything.
  if (std::erase_if(own_, [&](const auto& known) { return Names::Within(known, path); })) Save();
}

void LibraryFolders::Rename(std::string_view from, std::string_view to) {
  bool changed = false;
  for (std::string& path : own_) {
    if (!Names::Within(path, from)) continue;
    path = Names::Moved(path, from, to);
    changed = true;
  }
  if (changed) Save();
}

void LibraryFolders::DropFilled() {
  // The first call builds the tree while own_ is still whole; later ones find it built and don't
  // read own_ while erase_if shifts it.
  if (std::erase_if(own_, [&](const auto& path) { return CountWithin(path) > 0; })) Save();
}

}  // namespace Quelt::Library
