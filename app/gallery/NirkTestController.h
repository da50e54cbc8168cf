#pragma once
#include <deque>

#include "app/making/library/preview/QueltModelStage.h"
#include "app/people/avatars/NirkAvatarImporter.h"
#include "app/people/avatars/NirkSessionClient.h"
#include "app/people/avatars/NirkWebViewController.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

class QueltButton;

// Tries the avatar studio out without the backend: a session by a publishable key, the page, and the avatar that comes
// out of it.
// Nothing in the program uses it now. Developers add it to a scene.
class NirkTestController final : public Component {
 public:
  static constexpr std::string_view KeyName = "NIRK_PUBLISHABLE_KEY", UserName = "NIRK_TEST_USER_ID",
                                    SecretKeys = "sk_", TestUsers = "quelt-test-";
  static constexpr size_t MostLines = 200;
  bool rememberApiKey = true, closeStudioOnExport = true;

  void Build(Node& sheet);

 private:
  void Open();
  void Close();
  void Clear();
  void Log(const std::string& line);
  void OnSession(const NirkSessionResponse& session);
  void OnExported(const NirkAvatar& avatar);
  void OnImported(Node& avatar);
  static std::string TestUser();

  Ref<NirkSessionClient> client_;
  Ref<NirkWebViewController> page_;
  Ref<NirkAvatarImporter> importer_;
  Ref<TextField> key_, user_;
  Ref<QueltButton> open_;
  Ref<Label> log_;
  Ref<TextureImage> view_;
  Own<QueltModelStage> stage_;
  std::deque<std::string> lines_;
  int gender_ = 0;
  bool asks_ = false;
};

}  // namespace Quelt::UI
