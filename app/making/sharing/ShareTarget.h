#pragma once
#include <functional>
#include <optional>
#include <string>

#include "app/backend/records/Spaces.h"
#include "app/home/lists/QueltSpaceScene.h"
#include "base/Task.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::Share {

enum class ShareKind { Scene, CatalogueSpace, SpaceTp };  // the last: a space whose scenes are shared one by one

// What somebody wants to lead others to.
struct ShareTarget {
  ShareKind kind = ShareKind::Scene;
  std::string id, title, code, imageUrl;
  std::string spaceName;  // of a ready-made space
  int sceneId = -1;       // in which it keeps what people have placed there

  static ShareTarget Scene(const TPScene& scene);
  static ShareTarget SpaceTp(const SimpleTP& space) {
    return {ShareKind::SpaceTp, space.Id, space.Titre, "", space.Image, ""};
  }
  static ShareTarget Space(const QueltSpaceScene& space);
  static std::optional<ShareTarget> Here();  // where one is now
};

// The way there that one gives to others.
struct ShareLink {
  std::string code, url;
  bool isFallback = false;  // made here, since the backend could not be asked
};

class QueltShareLinks {
 public:
  static constexpr int TimeoutSeconds = 15;
  struct Answer {
    std::optional<ShareLink> link;
    std::string_view problem;  // the key of a text
  };
  static Task<Answer> Get(ShareTarget target);  // remembered for the whole run
  static std::optional<ShareLink> Fallback(const ShareTarget& target);
};

// Makes the button beside it share what `target` answers.
class QueltShareCard final : public Component {
 public:
  std::function<std::optional<ShareTarget>(Node& card)> target;
  void OnEnable() override;
  void Share();
};

}  // namespace Quelt::Share
