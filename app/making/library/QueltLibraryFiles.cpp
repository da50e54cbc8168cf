#include "app/making/library/QueltLibraryFiles.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"
#include "base/Text.h"
#include "rooms/web/WebRequest.h"

namespace Quelt::Creator {

namespace {

constexpr size_t ShownOfAnswer = 200;

std::string Token() { return UserData::Instance ? UserData::Instance->token : std::string(); }

std::vector<WebRequest::Part> PartsOf(QueltLibraryFiles::File file, std::string readLink = {}) {
  std::vector<WebRequest::Part> parts{{"Titre", file.title.empty() ? file.name : std::move(file.title), "", ""},
                                      {"Description", std::move(file.description), "", ""},
                                      {"Type", std::move(file.type), "", ""},
                                      {"folder", std::move(file.folder), "", ""}};
  if (!file.meta.empty()) parts.push_back({"meta", std::move(file.meta), "", ""});
  if (!readLink.empty()) parts.push_back({"replaces", std::move(readLink), "", ""});
  parts.push_back({"file", std::move(file.bytes), std::move(file.name), std::move(file.mime)});
  return parts;
}

Task<QueltLibraryFiles::Stored> Send(std::string method, std::string route, std::vector<WebRequest::Part> parts,
                                     Action<float> progress = {}) {
  using Stored = QueltLibraryFiles::Stored;
  ApiConnection* api = ApiConnection::Instance.Get();
  if (!api) co_return Stored::Failed("no connection");
  auto request = Make<WebRequest>(std::move(method), api->Domain + api->api + route);
  if (std::string token = Token(); !token.empty()) request->headers.emplace_back("Authorization", "Bearer " + token);
  request->SetParts(std::move(parts));
  co_await ApiConnection::SendWatched(request,
                                      [request = request.Get(), progress] { progress(request->UploadFraction()); });
  progress(1);
  Reading<Json> answer = ReadJson(request->body);
  if (request->status == 409) co_return Stored::Failed(std::string(QueltLibraryFiles::Refused));
  if (!request->error.empty()) co_return Stored::Failed(request->error + " " + request->body);
  if (!answer || TextOf(*answer, "fichier").empty()) co_return Stored::Failed(Text::Cut(request->body, ShownOfAnswer));
  co_return answer;
}

Task<> Delete(int64_t id) {
  Reading<std::string> deleted =
      co_await ApiConnection::Instance->ApiDelete("/libraries/" + std::to_string(id), Token());
  if (!deleted) Log::Warning("[QueltLibraryFiles] File " + std::to_string(id) + " is still there: " + deleted.why);
}

}  // namespace

Task<QueltLibraryFiles::Stored> QueltLibraryFiles::Store(File file, Action<float> progress) {
  return Send("POST", "/libraries", PartsOf(std::move(file)), std::move(progress));
}

Task<QueltLibraryFiles::Stored> QueltLibraryFiles::Replace(int64_t id, std::string readLink, File file) {
  return Send("PUT", "/libraries/" + std::to_string(id), PartsOf(std::move(file), std::move(readLink)));
}

Task<QueltLibraryFiles::Stored> QueltLibraryFiles::Describe(int64_t id, std::string title, std::string description) {
  return Send("PUT", "/libraries/" + std::to_string(id),
              {{"Titre", std::move(title), "", ""}, {"Description", std::move(description), "", ""}});
}

void QueltLibraryFiles::Forget(int64_t id) {
  if (id > 0 && ApiConnection::Instance) Delete(id).Forget();
}

}  // namespace Quelt::Creator
