#pragma once
#include <functional>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/making/documents/LibraryHeader.h"

namespace Quelt::Creator {

// One kind of documents, as the backend keeps them.
struct LibrarySort {
  using Document = std::shared_ptr<const ILibraryDoc>;  // as it was read or saved; nobody changes it any more
  using Draft = std::shared_ptr<ILibraryDoc>;

  std::string kind;                                         // "quizzes"
  std::function<Reading<Draft>(const Json& content)> read;  // on any thread
  std::function<Json(const ILibraryDoc&)> write;
  std::function<LibraryHeader(const ILibraryDoc&)> header;
  std::function<void(ILibraryDoc&)> nameCopy;  // lets its title say that it is a copy

  Json Tree(const ILibraryDoc& document) const;  // with what newer programs wrote
  std::string Content(const ILibraryDoc& document) const { return WriteJson(Tree(document)); }
  std::string Body(const ILibraryDoc& document, const std::string& content, int baseVersion = 0) const;
  // Reads one document of an answer: {"id", "version", "content"}.
  Reading<Draft> ReadItem(const Json& item) const;
  // Under the same key only one is made. The document gets its id.
  Task<QueltCreatorApi::Reply> Create(Draft document, std::string key) const;

  static std::string Who();                  // is signed in: their id, or "anon"
  static bool IsPlain(std::string_view id);  // so that it can stand in a route or a path
};

}  // namespace Quelt::Creator
