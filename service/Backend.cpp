#include "service/routing/Backend.h"

#include <malloc.h>

#include "base/Text.h"
#include "service/accounts/Accounts.h"
#include "service/accounts/Keys.h"
#include "service/blocks/Pages.h"
#include "service/library/Library.h"
#include "service/people/Friends.h"
#include "service/spaces/Spaces.h"

namespace {

std::filesystem::path Made(const std::filesystem::path& folder) {
  // Answers of a megabyte come and go all the time. Given back to the system each time, their memory costs fifty
  // times what filling it does.
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
  mallopt(M_TRIM_THRESHOLD, 64 << 20);
  std::filesystem::create_directories(folder);
  std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
  return folder / "quelt.db";
}

}  // namespace

Backend::Backend(const std::filesystem::path& place) : folder(place), storage(Made(place)), files(place) {
  AddAccounts(*this);
  AddAvatars(*this);
  AddRecovery(*this);
  AddFriends(*this);
  AddSpaces(*this);
  AddScenes(*this);
  AddPermissions(*this);
  AddElements(*this);
  AddAnimations(*this);
  AddSharing(*this);
  AddMedia(*this);
  AddDocuments(*this);
  AddCatalogue(*this);
  AddPages(*this);
  AddEvents(*this);
}

HttpResponse Backend::Answer(const HttpRequest& request) {
  if (Text::EqualIgnoringCase(request.path.substr(0, std::strlen(Routes::Base)), Routes::Base)) {
    return routes.Answer(*this, request);
  }
  if (request.method != "GET" && request.method != "HEAD") {
    return Reply::Refused({405, "bad_method", "Files are only read here."});
  }
  auto file = files.Find(request.path);
  if (!file) return Reply::Refused({404, "not_found", "There is no such file."});
  return {.type = FileStore::Type(*file), .headers = {{"X-Content-Type-Options", "nosniff"}}, .file = file};
}

Person Backend::HolderOfTicket(std::string_view ticket) {
  return storage.Read([&](Database& database) {
    Rows rows = database.Ask("SELECT id, username, admin FROM people WHERE id = ?",
                             Keys::Holder(database, Keys::Kind::Ticket, ticket));
    return rows.Next() ? Person{rows.Number(0), std::string(rows.Text(1)), rows.Number(2) != 0} : Person{};
  });
}
