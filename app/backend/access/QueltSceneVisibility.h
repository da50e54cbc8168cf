#pragma once
#include "app/backend/records/Spaces.h"
#include "base/Action.h"

namespace Quelt::Approval {

// Who may see a space or a scene, and the question for its password that stands before a protected scene.
class QueltSceneVisibility {
 public:
  static constexpr std::string_view Listed = "1", Protected = "3", Unlisted = "0";  // spaces
  static constexpr std::string_view SceneListed = "listed", SceneUnlisted = "unlisted", ScenePrivate = "private",
                                    FormerPublic = "public", FormerPassword = "password";
  static constexpr size_t ScenePasswordMaxBytes = 72;
  static constexpr std::string_view PasswordRequired = "scene_password_required";

  static std::string_view OfSpace(const SimpleTP& space);
  static std::string_view OfScene(const TPScene& scene);
  static bool IsProtected(const TPScene& scene);
  static bool SceneAsks(const TPScene& scene);  // this user, before they enter
  static bool Owns(const TPScene& scene);
  static bool HiddenFromOthers(const TPScene& scene);

  // What became of a request.
  struct Outcome {
    bool ok = false;
    int status = 0;  // 0: no answer
    std::string reason;
    int retryAfter = 0;  // seconds; only when the backend asks for patience
    std::string Words() const;
  };
  static std::string_view ErrorKey(int status, std::string_view reason);
  static Outcome Read(int status, std::string_view text);
  static std::string ReasonOf(std::string_view text);
  // Whether the backend refused something because the scene's password is missing: ask for it.
  static bool IsLocked(int status, std::string_view text);

  static void Unlock(std::string_view sceneId, std::string password, Action<const Outcome&> done);
  // Goes on at once with a scene that asks for nothing, else when its password was right. The record, which lives as
  // long as its owner, then says so.
  static void Gate(Object& owner, TPScene& scene, Action<> passed, Action<> cancelled = {});
  static void AskPassword(std::string sceneId, std::string title, std::string problem, Action<> passed,
                          Action<> cancelled = {});
  static int SecondsToWait(std::string_view sceneId);
};

}  // namespace Quelt::Approval
