/*
 * Turns a scene, a space or the place where one is now into a ShareTarget, and that into a link.
 * QueltShareLinks::Get looks among the remembered links first, then asks the backend, and for some
 * failures falls back on a deep link built here. An answer without a link names the text that
 * tells why. QueltShareCard starts this from a button: it asks for its target and opens the share
 * sheet with it.
 */
#include "app/making/sharing/ShareTarget.h"

#include <map>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/making/sharing/DeepLinkRequest.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "base/Log.h"
#include "base/Text.h"

namespace Quelt::Share {

namespace {

struct IdBody {
  std::string Id;
  FIELDS(Id)
};
struct LinkData {
  std::string url, code;
  FIELDS(url, code)
};
// The kind is part of the key, since a scene and a space may bear the same number. Only links from
// the backend are kept; after a fallback, the next call asks again.
PerRun<std::map<std::pair<ShareKind, std::string>, ShareLink>> known;

}  // namespace

// ---- targets

ShareTarget ShareTarget::Scene(const TPScene& scene) {
  return {ShareKind::Scene,        scene.Id.value_or(""),    scene.Titre.value_or(""),
          scene.Code.value_or(""), scene.Image.value_or(""), ""};
}

ShareTarget ShareTarget::Space(const QueltSpaceScene& space) {
  // A space without a number of at least 1 gets an empty id. Get then doesn't ask the backend but
  // builds the link from sceneId or spaceName.
  return {ShareKind::CatalogueSpace,
          space.apiId < 1 ? "" : std::to_string(space.apiId),
          space.Title(),
          "",
          space.imageUrl,
          space.queltSceneName,
          space.sceneId};
}

std::optional<ShareTarget> ShareTarget::Here() {
  SceneData* now = SceneData::instance.Get();
  if (!now || !TPSaver::Instance) return {};
  if (now->spaceApiId > 0) {
    for (const Own<QueltSpaceScene>& space : QueltSpaceCatalog::Instance().Spaces()) {
      if (space->apiId == now->spaceApiId) return Space(*space);
    }
    // The catalogue doesn't hold this space, so the target is put together from what the session
    // knows, without a picture.
    return ShareTarget{ShareKind::CatalogueSpace, std::to_string(now->spaceApiId), now->sceneName, "", "",
                       now->RoomToJoinName,       TPSaver::Instance->sceneID};
  }
  if (TPSaver::Instance->sceneID < 1) return {};
  return ShareTarget{ShareKind::Scene, std::to_string(TPSaver::Instance->sceneID), now->sceneName, "", "", ""};
}

// ---- links

std::optional<ShareLink> QueltShareLinks::Fallback(const ShareTarget& target) {
  if (target.kind == ShareKind::Scene && !target.id.empty())
    return ShareLink{target.code, DeepLinkRequest::Build(DeepLinkRequest::LearningMode, target.id), true};
  // The scene in which the space keeps its things goes before the name of the space. With sceneId
  // 57 the link leads to scene 57, whatever the name; with -1 it is built from the name.
  if (target.kind == ShareKind::CatalogueSpace && target.sceneId > 0)
    return ShareLink{"", DeepLinkRequest::Build(DeepLinkRequest::LearningMode, std::to_string(target.sceneId)), true};
  if (target.kind == ShareKind::CatalogueSpace && !target.spaceName.empty())
    return ShareLink{"", DeepLinkRequest::Build(DeepLinkRequest::QueltSpace, target.spaceName), true};
  return {};
}

Task<QueltShareLinks::Answer> QueltShareLinks::Get(ShareTarget target) {
  const std::pair key(target.kind, target.id);
  if (auto found = known->find(key); found != known->end()) co_return Answer{found->second, ""};
  // The problem is told only if no fallback can be built. It is kept as a view, so pass a literal.
  auto without = [&](std::string_view problem) {
    Answer answer{Fallback(target), ""};
    if (!answer.link) answer.problem = problem;
    return answer;
  };
  const bool isSpace = target.kind == ShareKind::CatalogueSpace;
  if (target.id.empty() || target.kind == ShareKind::SpaceTp) co_return without("share.error.nothing");
  if (QueltCreatorApi::Token().empty()) co_return without("share.error.offline");
  auto answer = co_await QueltCreatorApi::Ask(isSpace ? "/QueltSpaces/shareLink" : "/Scenes/shareLink",
                                              Record::Write(IdBody{target.id}), {}, TimeoutSeconds);
  if (answer->status == 200) {
    Reading<Reply<LinkData>> reply = Record::Read<Reply<LinkData>>(answer->body);
    // A reply without a url counts as a failure despite its status 200: it passes the checks
    // below, is logged and ends in the fallback.
    if (reply && reply->data && !reply->data->url.empty()) {
      const ShareLink link{Text::Upper(Text::Trim(reply->data->code)), Text::Trim(reply->data->url)};
      known.Get()[key] = link;
      co_return Answer{link, ""};
    }
  }
  // Signed out and too many requests give no fallback, so that the reason is told instead.
  if (answer->status == 401) co_return Answer{{}, "share.error.signedOut"};
  if (answer->status == 429) co_return Answer{{}, "share.error.busy"};
  // A scene that is gone gets no link, while a space may still be reached through its scene or its
  // name.
  if (answer->status == 404) co_return isSpace ? without("share.error.gone") : Answer{{}, "share.error.gone"};
  Log::Warning("[QueltShareLinks] " + target.id + " answered " + std::to_string(answer->status) + " " +
               (answer->error.empty() ? answer->body : answer->error));
  co_return without("share.error.offline");
}

// ---- the button on a card

void QueltShareCard::OnEnable() {
  Button& button = *node().Get<Button>();
  button.clicked.Listen(this, &QueltShareCard::Share);
  UI::QueltTooltipTarget::Explain(&button, "browse.share.tip");
}

void QueltShareCard::Share() {
  // Asked at the press, so that what is chosen at that moment is shared.
  if (auto what = target(node())) QueltShareSheet::Open(*what);
}

}  // namespace Quelt::Share
