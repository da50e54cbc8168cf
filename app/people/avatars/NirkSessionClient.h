/*
 * Holds the wire records of the studio's session service and the component that uses them. The
 * FIELDS lines tie each member to its JSON name, so a member can be renamed while the quoted name
 * has to match the service.
 */
#pragma once
#include "base/Task.h"
#include "base/data/Record.h"
#include "engine/scene/Component.h"

class WebRequest;

enum class NirkGender : int32_t { Unspecified, Male, Female, Neutral };

// UserId is always written; the optional ones are left out of the JSON while they hold nothing.
struct NirkSessionRequest {
  std::string UserId;
  std::optional<std::string> PresetGender, ReturnUrl;
  std::optional<std::map<std::string, Json>> UserMetadata;
  FIELDS(Named("user_id", UserId), UnlessNull(Named("preset_gender", PresetGender)),
         UnlessNull(Named("return_url", ReturnUrl)), UnlessNull(Named("user_metadata", UserMetadata)))
};
struct NirkSessionResponse {
  std::string SessionId, StudioUrl, Token, ExpiresAt;
  FIELDS(Named("session_id", SessionId), Named("studio_url", StudioUrl), Named("token", Token),
         Named("expires_at", ExpiresAt))
};
struct NirkApiErrorBody {
  std::string Code, Message;
  FIELDS(Named("code", Code), Named("message", Message))
};
struct NirkApiError {
  std::optional<NirkApiErrorBody> Error;
  FIELDS(Named("error", Error))
};

// Asks the avatar studio itself for a session, with a publishable key. The program's own window asks the backend.
class NirkSessionClient final : public Component {
 public:
  static std::string DefaultBaseUrl();  // a setting; else that of our backend
  static constexpr std::string_view BaseUrlKey = "QUELT.Nirk.BaseUrl";
  // Slashes at the end of baseUrl do no harm, and a blank originHeader sends no Origin.
  std::string baseUrl = DefaultBaseUrl(), originHeader;
  int timeoutSeconds = 20;

  // Calls one of the two: onSuccess only with a studio link that isn't empty, else onError with
  // the reason.
  Task<> CreateSession(std::string publishableKey, std::string userId, NirkGender gender,
                       Action<const NirkSessionResponse&> onSuccess, Action<const std::string&> onError);
  static std::optional<std::string> GenderToApiValue(NirkGender gender);
  static std::string DescribeFailure(const WebRequest& request, const std::string& body);
};
