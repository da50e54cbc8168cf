/*
 * Downloads a GLB, loads it and puts it under a fresh holder node. A new import with a usable link
 * cancels the one before, which notices this after its current wait and leaves without a word.
 * Failures end in the log; only a finished avatar raises AvatarInstantiated.
 */
#include "app/people/avatars/NirkAvatarImporter.h"

#include "app/backend/client/Online.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "base/Log.h"
#include "base/Text.h"
#include "rooms/web/WebRequest.h"

void NirkAvatarImporter::Log(const std::string& line) {
  ::Log::Info("[Nirk] " + line);
  Logged(line);
}

Task<> NirkAvatarImporter::Import(std::string glbUrl) {
  if (Text::IsBlank(glbUrl)) co_return Log("Import called with an empty url.");
  if (glbUrl.find("://") == std::string::npos) co_return Log("Import needs an absolute url but got '" + glbUrl + "'.");
  // Comes after the checks of the link, so that a bad one doesn't stop an import under way.
  cancellation_.Request();
  cancellation_.Renew();
  const Cancel cancel = cancellation_.token();
  Log("Downloading GLB: " + glbUrl);
  const auto request = Make<WebRequest>("GET", glbUrl);
  co_await request->Send(Online::Way());
  if (Ended() || cancel.Requested()) co_return;
  if (request->result != WebRequest::Result::Success) co_return Log("GLB import threw: " + request->error);
  const Own<Model> model =
      Model::Load(std::vector<uint8_t>(request->body.begin(), request->body.end()), {.cancel = cancel});
  co_await model->task();
  if (Ended() || cancel.Requested()) co_return;
  if (!model->problem.empty()) {
    ::Log::Warning("[Nirk] " + model->problem);
    co_return Log("The glTF loader failed to load the GLB; its own log holds the parser error.");
  }
  // Only now, with the new model loaded, does the old avatar go: a failed download or parse leaves
  // it standing.
  if (destroyPrevious && current_) {
    Destroy(*current_);
    current_ = nullptr;
  }
  const Ref<Node> holder((spawnPoint ? *spawnPoint : node()).AddChild("NirkAvatar"));
  holder->SetLocalPose({}, Quaternion::Euler(spawnEulerAngles), One);
  const Ref<Node> placed = co_await model->PlaceInTurns(holder);
  // The holder may have been destroyed during the wait. If it still stands, a superseded import
  // has to remove it itself, since current_ doesn't know it yet.
  if (Ended() || cancel.Requested() || !holder) {
    if (holder) Destroy(*holder);
    co_return;
  }
  if (!placed) {
    Destroy(*holder);
    co_return Log("GLB loaded but the main scene could not be instantiated.");
  }
  placed->SetActive(true);
  holder->Add<QueltAvatarHandle>([&](QueltAvatarHandle& handle) {  // as long as the avatar stands
    handle.url = glbUrl;
    handle.model = model;
  });
  current_ = holder;
  Log("Avatar imported into the scene.");
  AvatarInstantiated(*holder);
}
