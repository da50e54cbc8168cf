#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/Json.h"
#include "service/net/Http.h"

// The fields of a request, however it was sent: URL-encoded, multipart, or JSON as the whole body.
struct Form {
  struct File {
    std::string field, name, type;
    std::string_view bytes;  // within the request
  };
  std::map<std::string, std::string, std::less<>> fields;
  std::vector<File> files;
  Json json;  // the field "json" or the body itself; an object when nothing or an empty text was sent

  // All that isn't a file is held in memory and read: it may be no larger.
  static constexpr size_t MostText = 16 << 20;
  static bool MayHoldFiles(const HttpRequest& head);

  const File* FileIn(std::string_view field) const [[clang::lifetimebound]];
  std::string Field(std::string_view name) const;
};

// Throws a Refusal when it can't be read. `own` is how this service is addressed: links that begin with it are
// taken as `Links::Here`.
Form ReadForm(const HttpRequest& request, const std::string& own);
