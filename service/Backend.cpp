#include "service/routing/Backend.h"

#include <malloc.h>

#include "base/Text.h"
#include "service/accounts/Accounts.h"
#include "service/accounts/Keys.h"
#include "service/agents/Agents.h"
#include "service/blocks/Pages.h"
#include "service/bot/ChatBot.h"
#include "service/content/Uploads.h"
#include "service/labs/Labs.h"
#include "service/library/Library.h"
#include "service/people/Friends.h"
#include "service/routing/Answers.h"
#include "service/sessions/Sessions.h"
#include "service/spaces/Removal.h"
#include "service/spaces/Spaces.h"

namespace {

std::filesystem::path Made(const std::filesystem::path& folder) {
  // Answers of a megabyte come and go all the time. Given back to the system each time, their memory costs fifty
  // times what filling it does. Those few that are much larger do go back: each thread would keep what its own took.
  mallopt(M_MMAP_THRESHOLD, 4 << 20);
  mallopt(M_TRIM_THRESHOLD, 64 << 20);
  std::filesystem::create_directories(folder);
  std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
  return folder / "quelt.db";
}

bool IsRoute(const HttpRequest& request) {
  return Text::EqualIgnoringCase(request.path.substr(0, std::strlen(Routes::Base)), Routes::Base);
}

}  // namespace

Backend::Backend(const std::filesystem::path& place)
    : folder(place), storage(Made(place)), files(place), fileUses(storage, place / "files") {
  Answers::Keep(*this);
  AddAccounts(*this);
  AddAvatars(*this);
  AddRecovery(*this);
  AddFriends(*this);
  AddSpaces(*this);
  AddScenes(*this);
  AddPermissions(*this);
  AddElements(*this);
  AddAnimations(*this);
  AddApproval(*this);
  AddSharing(*this);
  AddInvitations(*this);
  AddMedia(*this);
  AddDocuments(*this);
  AddTemplates(*this);
  AddCatalogue(*this);
  AddPages(*this);
  AddSceneUses(*this);
  AddEvents(*this);
  AddSessions(*this);
  AddResults(*this);
  AddNotebooks(*this);
  AddChatBot(*this);
  AddReadings(*this);
  AddLabs(*this);
  AddShownDocuments(*this);
  Uploads::AddTable(storage);
  Agents::AddTables(*this);
  fileUses.Watch();
  Removal::GoOn(*this);
}

std::optional<HttpResponse> Backend::Trouble() const {
  if (!storage.Gone()) return std::nullopt;
  return Reply::Refused({503, "data_gone", "The folder of the service was deleted while it ran: " + folder.string()});
}

HttpResponse Backend::Answer(const HttpRequest& request) {
  if (std::optional<HttpResponse> trouble = Trouble()) return *trouble;
  if (IsRoute(request)) {
    if (request.fromBrowser && !(routes.TraitsOf(request) & Routes::Page)) {
      return Reply::Refused({404, "not_found", "There is no such page."});
    }
    return routes.Answer(*this, request);
  }
  if (request.method != "GET" && request.method != "HEAD") {
    return Reply::Refused({405, "bad_method", "Files are only read here."});
  }
  auto file = files.Find(request.path);
  if (!file) return Reply::Refused({404, "not_found", "There is no such file."});
  return {.type = FileStore::Type(*file), .headers = {{"X-Content-Type-Options", "nosniff"}}, .file = file};
}

Server::Admission Backend::Admit(const HttpRequest& head, size_t length) {
  if (std::optional<HttpResponse> trouble = Trouble()) return {trouble};
  Person person;
  try {
    person = storage.Read([&](Database& database) { return routes.asker(database, head); });
  } catch (const Refusal&) {
    return {Reply::SignedOut()};
  }
  if (!Form::MayHoldFiles(head) && length > Form::MostText)
    return {Reply::Refused({413, "too_large", "This is more than the service takes at once."})};
  return LetIn(person, length);
}

Server::Admission Backend::LetIn(const Person& person, size_t length) {
  if (isDiskLow()) return {Reply::Refused(DiskFull())};
  if (IsFree(person)) return {};
  std::shared_ptr<void> counted = storageUse.LetIn(storage, person.id, length);
  if (!counted) return {Reply::Refused(StorageFull())};
  return {.counted = std::move(counted)};
}

Server::Effort Backend::EffortOf(const HttpRequest& request) const {
  constexpr size_t LargeAnswer = 32 << 20, Little = 64 << 10;
  if (!IsRoute(request)) return {.documents = files.IsSlow(request.path)};
  const int traits = routes.TraitsOf(request);
  // A tree takes many times the memory of its text. Forms hold files as well, which take none.
  const size_t asked = std::min(request.Content().size(), Form::MostText), times = Form::MayHoldFiles(request) ? 8 : 16;
  return {.slow = (traits & Routes::Slow) != 0,
          .documents = (traits & Routes::Documents) != 0,
          .bytes = (asked > Little ? asked * times : 0) + (traits & Routes::Large ? LargeAnswer : 0),
          .who = askers.Of(request)};
}

Person Backend::HolderOfTicket(std::string_view ticket) {
  return storage.Read(
      [&](Database& database) { return Keys::PersonOf(database, Keys::Holder(database, Keys::Kind::Ticket, ticket)); });
}
