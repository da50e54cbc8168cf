#pragma once
#include <memory>

#include "app/interface/kit/LocText.h"
#include "base/data/Json.h"

namespace Quelt::Creator {

// What lists of documents show of one, without reading it.
struct LibraryHeader {
  LocText title;
  std::optional<std::string> sub, thumb;  // its sort, and the link of a picture
  std::vector<std::string> tags, uses;    // uses: other documents, see QueltLibraryUsage
};

// What all documents of the creator's library have in common. Their records derive from this.
struct ILibraryDoc {
  std::string id;  // empty until the backend has it
  int version = 0;
  struct Origin {
    Json known, read;
  };
  std::shared_ptr<const Origin> newer;  // set if a newer program wrote something that isn't known here: it stays
  virtual ~ILibraryDoc() = default;
};

}  // namespace Quelt::Creator
