/*
 * Turns files into form parts, sends them to the backend's library routes and reads the answers as
 * JSON. Store, Replace and Describe share one Send, which alone decides what counts as stored;
 * StorePicture builds on Store. Delete asks the backend by itself and only logs a failure, as it
 * has no result to give back.
 */
#include "app/making/library/QueltLibraryFiles.h"

#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr size_t ShownOfAnswer = 200;
constexpr int Attempts = 3;

// The title falls back on the file's name, which is copied there because the name itself is moved
// into the last part. Meta and "replaces" are left out when empty.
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

// Takes its arguments by value, since a coroutine outlives the call that started it and references
// could dangle while it waits.
Task<QueltLibraryFiles::Stored> Send(std::string method, std::string route, std::vector<WebRequest::Part> parts,
                                     Action<float> progress = {}) {
  using Stored = QueltLibraryFiles::Stored;
  // Method and progress are copied rather than moved, as both are used again below.
  const ApiRequest request{
      .method = method, .route = std::move(route), .parts = std::move(parts), .seconds = 0, .progress = progress};
  QueltCreatorApi::Answer answer;
  if (method == "POST") {
    for (int attempt = 1; attempt <= Attempts; ++attempt) {  // however often it comes, it is stored once
      answer = co_await QueltCreatorApi::Upload(request);
      // Only a lost answer is worth another try; a refusal ends the loop. The waits are 0.4
      // seconds after the first try and 0.8 after the second, with none after the last.
      if (!QueltCreatorApi::Read(*answer).Lost()) break;
      if (attempt < Attempts) co_await RealSeconds(0.4f * static_cast<float>(attempt));
    }
  } else {
    answer = co_await QueltCreatorApi::Ask(request);
  }
  // Comes for failures too, so a bar doesn't stop halfway.
  progress(1);
  Reading<Json> stored = ReadJson(answer->body);
  // Stands before the general error, so that callers can compare the reason with Refused and find
  // no other text in it.
  if (answer->status == 409) co_return Stored::Failed(std::string(QueltLibraryFiles::Refused));
  if (!answer->error.empty()) co_return Stored::Failed(answer->error + " " + answer->body);
  // An answer without a link counts as a failure whatever its status, since callers rely on
  // "fichier".
  if (!stored || TextOf(*stored, "fichier").empty()) co_return Stored::Failed(Text::Cut(answer->body, ShownOfAnswer));
  co_return stored;
}

}  // namespace

Task<QueltLibraryFiles::Stored> QueltLibraryFiles::Store(File file, Action<float> progress) {
  return Send("POST", "/libraries", PartsOf(std::move(file)), std::move(progress));
}

// Backends differ in what they call a hidden picture.
Task<QueltLibraryFiles::Stored> QueltLibraryFiles::StorePicture(std::string name, std::string png, std::string folder) {
  File file{.name = std::move(name),
            .bytes = std::move(png),
            .type = "DATA",
            .mime = "image/png",
            .folder = std::move(folder)};
  // Passes a copy, because the same bytes may be needed for the second type. Any failure leads
  // there, so a picture whose answers keep getting lost is sent up to six times, three for each
  // type.
  Stored stored = co_await Store(file);
  if (!stored) {
    file.type = "IMG";
    stored = co_await Store(std::move(file));
  }
  co_return stored;
}

Task<QueltLibraryFiles::Stored> QueltLibraryFiles::Replace(int64_t id, std::string readLink, File file) {
  return Send("PUT", "/libraries/" + std::to_string(id), PartsOf(std::move(file), std::move(readLink)));
}

// Sends no file part. Unlike in Store, an empty title goes out empty, without a file name in its
// place.
Task<QueltLibraryFiles::Stored> QueltLibraryFiles::Describe(int64_t id, std::string title, std::string description) {
  return Send("PUT", "/libraries/" + std::to_string(id),
              {{"Titre", std::move(title), "", ""}, {"Description", std::move(description), "", ""}});
}

Task<> QueltLibraryFiles::Delete(int64_t id) {
  const QueltCreatorApi::Answer answer =
      co_await QueltCreatorApi::Ask({.method = "DELETE", .route = "libraries/" + std::to_string(id)});
  // A 404 means that the file is gone already, which is what was wanted.
  if (!answer->error.empty() && answer->status != 404)
    Log::Warning("[QueltLibraryFiles] File " + std::to_string(id) + " is still there: " + answer->error);
}

void QueltLibraryFiles::Forget(int64_t id) {
  // An id of 0 or less belongs to no stored file, so nothing is asked.
  if (id > 0) Delete(id).Forget();
}

}  // namespace Quelt::Creator
