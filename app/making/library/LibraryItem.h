#pragma once
#include <optional>
#include <string>
#include <vector>

#include "app/backend/records/SceneDocument.h"
#include "app/files/downloads/QueltObjectKinds.h"
#include "base/Cancel.h"
#include "base/Event.h"

namespace Quelt::Library {

// One file in somebody's library.
struct LibraryItem {
  int id = 0;
  std::optional<int> idScene;
  std::string titre, description;
  std::string type;     // "3D", "IMG", "VID", "AUDIO", of old "SON", "PDF"; "DATA" is the program's own
  std::string fichier;  // where it is stored, and its name in the caches of this device
  std::string folder, image;
  std::vector<QueltPdfPage> pages;
  FIELDS(id, idScene, titre, description, type, fichier, folder, image, pages)

  UI::QueltObjectKinds::Kind Kind() const;
  std::string Folder() const;  // as the library writes folders
  std::string Name() const;    // its title, or that of its file
  bool Internal() const;       // features keep it here: people neither see nor change it
  bool operator==(const LibraryItem& other) const { return id == other.id; }
};

struct LibraryPagination {
  int page = 0, limit = 0, total = 0, totalItems = 0;
  bool hasNext = false, hasPrevious = false;
  FIELDS(page, limit, total, totalItems, hasNext, hasPrevious)
};

struct LibraryPage {
  bool success = false;
  std::vector<LibraryItem> data;
  std::optional<LibraryPagination> pagination;
  std::string error;
  FIELDS(success, data, pagination, error)
};

struct LibraryQuery {
  int page = 1, limit = 0;
  std::string type, query;
  std::optional<std::string> folder;
};

// A file of this device on its way to the library. It is read while it is sent.
struct FileToSend {
  std::string name, path;
  uint64_t Size() const;
};

// How an upload goes on, and how to end it.
struct Sending {
  Action<float> progress;  // 0 to 1
  Cancel cancel;
};

}  // namespace Quelt::Library
