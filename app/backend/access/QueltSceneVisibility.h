#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "base/Action.h"

namespace Quelt::Approval {

// Who may see a space or a scene, and the question for its password that stands before a protected scene.
class QueltSceneVisibility {
 public:
  static constexpr std::string_view Listed = "1", Protected = "3", Unlisted = "0";  // spaces
  static constexpr std::string_view SceneListed = "listed", SceneUnlisted = "unlisted", ScenePrivate = "private",
                                    FormerPublic = "public", FormerPassword = "password";
  static constexpr size_t PasswordMin = 2, PasswordMax = 64;  // of a space, in characters
  static constexpr size_t ScenePasswordMin = 8, ScenePasswordMaxBytes = 72;
  static constexpr std::string_view PasswordRequired = "scene_password_required";

  static std::string_view OfSpace(const SimpleTP& space);
  static std::string_view OfScene(const TPScene& scene);
  static bool SceneSupported(const TPScene& scene);  // whether the backend keeps who may see it
  static bool IsProtected(const TPScene& scene);
  static bool SceneAsks(const TPScene& scene);  // this user, before they enter
  static bool Owns(const TPScene& scene);
  static bool HiddenFromOthers(const TPScene& scene);

  // The key of a text about what is wrong with a new password; empty when it can be used.
  static std::string_view PasswordProblem(std::string_view password);
  static std::string_view ScenePasswordProblem(std::string_view password);

  // What became of a request.
  struct Outcome {
    bool ok = false;
    int status = 0;  // 0: no answer
    std::string reason;
    int retryAfter = 0;  // seconds; only when the backend asks for patience
    std::string visibility;
    std::optional<bool> isProtected;
    std::string Words() const;
  };
  static std::string_view ErrorKey(int status, std::string_view reason);
  static Outcome Read(int status, std::string_view text);
  static std::string ReasonOf(std::string_view text);
  // Whether the backend refused something because the scene's password is missing: ask for it.
  static bool IsLocked(int status, std::string_view text);

  // The record says what was saved before `done` is told.
  using SpaceRecord = std::shared_ptr<SimpleTP>;
  using SceneRecord = std::shared_ptr<TPScene>;
  using Done = Action<const Outcome&>;
  static void SaveSpace(SpaceRecord space, std::string see, std::string password, Done done);
  // An empty password keeps the one that a protected scene has.
  static void SaveScene(SceneRecord scene, std::string visibility, bool protect, std::string password, Done done);

  static void Unlock(std::string_view sceneId, std::string password, Done done);
  // Goes on at once with a scene that asks for nothing, else when its password was right. The record, which lives as
  // long as its owner, then says so.
  static void Gate(Object& owner, TPScene& scene, Action<> passed, Action<> cancelled = {});
  static void AskPassword(std::string sceneId, std::string title, std::string problem, Action<> passed,
                          Action<> cancelled = {});
  static int SecondsToWait(std::string_view sceneId);
};

}  // namespace Quelt::Approval
