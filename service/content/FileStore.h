#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "service/content/CacheFolder.h"
#include "service/content/PagePictures.h"
#include "service/net/Form.h"

// Uploaded files, each in a folder with a name that nobody can guess. They are served to whoever knows the link.
class FileStore {
 public:
  explicit FileStore(const std::filesystem::path& folder);

  // Durable when it returns. Answers the file's link, see Links::Here.
  std::string Keep(const std::string& name, std::string_view bytes);
  std::string Keep(const Form::File& file, const HttpRequest& request);  // one that came with it
  void Drop(const std::string& link);                                    // one that nobody names
  int Pages(const std::string& link) const;  // reads a PDF, see Uploads; 0 for anything else
  std::vector<std::string> Words(const std::string& link, int64_t pages) const;  // on each page of a PDF
  static std::string Page(const std::string& link, int page);  // the link of its picture; the first page is 1

  // The file for the path of a request; pictures of pages are made when first asked for.
  std::optional<std::filesystem::path> Find(const std::string& path) const;
  static const char* Type(const std::filesystem::path& file);
  bool IsSlow(const std::string& path) const;  // a page of a document that has to be drawn first

 private:
  template <class F>
  std::string Put(const std::string& name, size_t size, F write);
  std::filesystem::path OfLink(const std::string& link) const;
  std::filesystem::path DrawnPage(const std::filesystem::path& picture) const;
  bool DrawPage(const std::filesystem::path& picture) const;

  const std::filesystem::path folder_;
  mutable CacheFolder drawn_;
  mutable PagePictures pictures_;
};
