/*
 * Turns the text that a studio page sends into a NirkStudioMessage, and supplies the script that
 * makes a directly opened page send it. The script posts each message to the bridge as JSON text,
 * the form that Parse reads.
 */
#include "app/people/avatars/NirkStudioMessage.h"

#include "base/data/Json.h"

std::optional<NirkStudioMessage> NirkStudioMessage::Parse(std::string_view json) {
  const Reading<Json> read = ReadJson(json);
  if (!read || !read->is_object()) return std::nullopt;
  NirkStudioMessage message{.Source = TextOf(*read, "source"), .Type = TextOf(*read, "type"), .RawJson{json}};
  const auto take = [](std::string& into, const Json& from, const char* key) {
    if (into.empty()) into = TextOf(from, key);
  };
  // The fields may stand at the top or within "data" or "payload", and the first place with a text
  // wins: {"type":"studio.step","data":{"step":"hair"}} gives the step "hair".
  for (const Json* part : {&*read, &PartOf(*read, "data"), &PartOf(*read, "payload")}) {
    if (!part->is_object()) continue;
    take(message.Step, *part, "step");
    take(message.ErrorCode, *part, "code");
    take(message.ErrorMessage, *part, "message");
    const Json& avatar = PartOf(*part, "avatar");
    // Taken whole from the first place that has one; its parts aren't mixed from several.
    if (!message.Avatar && avatar.is_object())
      message.Avatar = NirkAvatar{TextOf(avatar, "id"), TextOf(avatar, "url"), TextOf(avatar, "preview_url")};
  }
  return message;
}

const std::string& NirkStudioMessage::DirectRelayScript() {
  // Messages wait in a queue until the bridge exists; each new one and DOMContentLoaded try again.
  // Only objects whose source is nirk-studio are relayed, also when they come as JSON text.
  static const std::string script = R"((function () {
  const queue = [];
  const bridge = () => window.webkit && window.webkit.messageHandlers && window.webkit.messageHandlers.quelt;
  function flush() {
    while (queue.length && bridge()) {
      const payload = queue.shift();
      try {
        bridge().postMessage(JSON.stringify(payload));
      } catch (error) {
        return;
      }
    }
  }
  function post(payload) {
    queue.push(payload);
    flush();
  }
  document.addEventListener('DOMContentLoaded', flush);
  window.addEventListener('message', function (event) {
    let data = event.data;
    if (typeof data === 'string') {
      try {
        data = JSON.parse(data);
      } catch (error) {
        return;
      }
    }
    if (data && typeof data === 'object' && data.source === 'nirk-studio') post(data);
  });
  post({source: 'nirk-shell', type: 'direct.relay.installed'});
})();)";
  return script;
}
