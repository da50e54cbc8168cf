// What people can put into this world, and whether it is theirs.
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "engine/scene/Waits.h"

namespace {

struct Kind {
  std::string_view type;
  ToolBoxBTN::mytype tool;
};
// Documents of a type that isn't listed here are not offered as tools.
constexpr Kind ResourceKinds[] = {{"3D", ToolBoxBTN::myobject},
                                  {"IMG", ToolBoxBTN::myimage},
                                  {"VID", ToolBoxBTN::myvideo},
                                  {"AUDIO", ToolBoxBTN::myaudio},
                                  {"PDF", ToolBoxBTN::PDF}};

}  // namespace

// Repeats only while no reply comes, with pauses of 1, 2, 4 and then 8 seconds. A reply that
// reports an error ends it.
Routine SceneMaker::getSceneData(int scene) {
  for (int failures = 0;; ++failures) {
    // Tested in each round, since the user's data may be gone after a pause.
    if (!UserData::Instance) co_return;
    TP question;
    question.Id = std::to_string(scene);
    Reading<TPTemplate> reply = co_await QueltCreatorApi::Post<TPTemplate>("/scenes/ressources", question);
    if (reply && reply->Good()) co_return OnGetSceneDetails(*reply->data);
    Log::Error("[SceneMaker] The things of this world can't be listed: " + (reply ? reply->error : reply.why));
    if (reply) co_return;
    if (ApiConnection::LooksExpired(reply.why)) co_return QueltPhotonAuth::LoginExpired();
    co_await RealSeconds(std::min(std::ldexp(1.0f, failures), 8.0f));
  }
}

void SceneMaker::OnGetSceneDetails(const TP& scene) {
  TPSaver* chosen = TPSaver::Instance.Get();
  SceneData* entered = SceneData::instance.Get();
  // Fills in the space's id only if none was chosen and a space was entered. A missing or
  // unreadable idTp becomes 0 and leaves tpId as it was.
  if (chosen && chosen->tpId < 1 && entered && entered->spaceApiId > 0) {
    int64_t space = Numbers::ParseLong(scene.idTp.value_or("")).value_or(0);
    if (space > 0) chosen->tpId = static_cast<int>(space);
  }
  checkTpOwner(&scene);
  for (const TPDocument& document : scene.Documents) {
    const Kind* kind = std::ranges::find(ResourceKinds, document.Type.value_or(""), &Kind::type);
    if (kind == std::end(ResourceKinds)) continue;
    std::string link = document.Fichier.value_or("");
    // An image serves as its own preview; the others bring a separate one, or none.
    std::string image = kind->tool == ToolBoxBTN::myimage ? link : document.Image.value_or("");
    TPDocument data = document;
    // Changed on a copy, because the scene that was passed in is const.
    data.isRessource = 0;
    ToolFound({kind->tool, document.Titre.value_or(""), link, image, std::move(data)});
  }
  // Taken by value, since idElement is set on the row before the model is copied from it.
  for (::ElementsEnvironnement placed : scene.ElementsEnvironnement) {
    placed.idElement = placed.Id;
    EnvironementObject model;
    model.CopyFromElementEnv(placed);
    std::string file = model.OBJFile.value_or("");
    // Each row adds its file, even if it is empty or already in the list.
    envObjectsInMenu.push_back(file);
    // The size is taken from ScaleX alone, and is 0 if that is missing.
    ToolFound({ToolBoxBTN::myobject, model.nom.value_or(""), file, model.Image.value_or(""), model,
               SavedElement::toFloat(placed.ScaleX)});
  }
}

void SceneMaker::checkTpOwner(const TP* scene) {
  UserData* user = UserData::Instance.Get();
  // Without a scene nobody counts as the owner, not even an admin. OnCreate starts that way, and
  // OnGetSceneDetails calls again with the record.
  if (user) user->isCurrentSceneOwner = scene && (user->isAdmin || user->id == scene->OwnerId);
  ScenePermissionService::Instance().FetchForCurrentScene();
}

void SceneMaker::Spawn3DToMenu(const std::string& file, const std::string& image, const EnvironementObject& model) {
  // The tool is announced only after the download has succeeded. The callback holds copies of
  // file, image and model, because the caller's references may no longer be valid by then.
  CacheSystem::Instance->DownloadWithoutQueue(
      {.links = {file},
       .callback = {this, [this, file, image,
                           model] { ToolFound({ToolBoxBTN::myobject, model.nom.value_or(""), file, image, model}); }},
       .onFail = {this, &SceneMaker::OnFailedToDownloadObject}});
}

void SceneMaker::OnFailedToDownloadObject(const std::string& why) { CacheSystem::OnFailedToDownloadObject(why); }
