/*
 * Opens the avatar studio in a web view and turns what its page says into events. OpenStudio
 * resets the flags of the last run and calls Load, which sets the scripts and opens either the
 * hosted shell or the studio itself. The page's texts come back through OnMessage, which sorts
 * them by source, and HearStudio raises the events for those from the studio. If the shell brings
 * no studio message in time, a watchdog loads the studio directly, at most once for each
 * OpenStudio.
 */
#include "app/people/avatars/NirkWebViewController.h"

#include "app/backend/client/Online.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "engine/scene/Waits.h"
#include "rooms/web/UrlPart.h"

namespace {

constexpr std::string_view Console = "nirk-console";

// Forwards the page's console as messages, too.
const std::string& ConsoleScript() {
  // The page's own function runs first, and the empty catch keeps its logging whole where there is
  // no bridge. console.warn('a', 2) arrives with the type "warn" and the message "a 2".
  static const std::string script = R"((function () {
  for (const level of ['log', 'info', 'warn', 'error']) {
    const write = console[level];
    console[level] = function (...words) {
      write.apply(console, words);
      try {
        const text = words.map(String).join(' ');
        window.webkit.messageHandlers.quelt.postMessage(JSON.stringify({source: 'nirk-console', type: level, message: text}));
      } catch (error) {}
    };
  }
})();)";
  return script;
}

std::string Trimmed(const std::string& link) { return Text::Trim(link); }
bool IsAbsolute(std::string_view link) {
  return link.starts_with("http://") || link.starts_with("https://") || link.find("://") != std::string_view::npos;
}

}  // namespace

std::string NirkWebViewController::DefaultShellUrl() {
  return Settings::Text(ShellUrlKey, Online::Backend().address + "/API/v1/public/ressources/nirk-shell/nirkshell.html");
}

void NirkWebViewController::Log(const std::string& line) {
  ::Log::Info("[Nirk] " + line);
  Logged(line);
}

void NirkWebViewController::OpenStudio(const std::string& studioUrl) {
  if (Text::IsBlank(studioUrl)) return Log("OpenStudio called with an empty studio_url.");
  if (!webView) return Log("There is no web view assigned to the controller.");
  studioUrl_ = studioUrl;
  receivedStudioMessage_ = fellBackToDirect_ = false;
  webView->node().SetActive(true);
  webView->mayRecord = enableCameraAndMicrophone;
  Log("Waiting for WebView initialization...");
  webView->Prepare();
  // Listens once, however often the studio is opened, or each text would be handled several times;
  // and before Load, so that the first messages are heard.
  if (!std::exchange(subscribed_, true)) webView->heard.Listen(this, [this](std::string text) { OnMessage(text); });
  Load(loadMode);
}

void NirkWebViewController::Load(LoadMode mode) {
  std::vector<std::string> scripts;
  if (forwardConsoleMessages) scripts.push_back(ConsoleScript());
  // No shell stands around the studio here to pass on its messages, so the relay script does it.
  // The scripts are set before the page is opened.
  if (mode == LoadMode::DirectUrl) {
    scripts.push_back(NirkStudioMessage::DirectRelayScript());
    webView->SetScripts(std::move(scripts));
    Log("Loading studio directly: " + studioUrl_);
    return webView->Open(studioUrl_);
  }
  webView->SetScripts(std::move(scripts));
  const std::string shell = BuildShellUrl(studioUrl_);
  Log("Loading studio through hosted shell: " + shell);
  webView->Open(shell);
  StartWatchdog();
}

std::string NirkWebViewController::BuildShellUrl(const std::string& studioUrl) {
  std::string shell = Trimmed(hostedShellUrl);
  if (shell.empty()) shell = DefaultShellUrl();
  constexpr std::string_view Plain = "http://";
  if (Text::Lower(shell.substr(0, Plain.size())) == Plain) {
    shell.replace(0, Plain.size(), "https://");
    Log("Shell URL was http - upgraded to https so frame-ancestors can match.");
  }
  // The studio's link becomes one value of the shell's query, joined by "&" if the shell's link
  // has a query already.
  return shell + (shell.find('?') == std::string::npos ? "?" : "&") + "studio=" + UrlPart(studioUrl);
}

// ---- when the hosted page says nothing

void NirkWebViewController::StartWatchdog() {
  // Raises the number first, so that a watchdog still waiting is out of date and the new one alone
  // holds the current ticket.
  StopWatchdog();
  if (autoFallbackToDirect && fallbackTimeoutSeconds > 0) FallbackWatchdog(watchdog_).Forget();
}

Task<> NirkWebViewController::FallbackWatchdog(int ticket) {
  co_await Seconds(fallbackTimeoutSeconds);
  // The wait itself isn't broken off, but judged when it ends: started with ticket 3, it does
  // nothing once StopWatchdog has raised watchdog_ to 4.
  if (Ended() || ticket != watchdog_ || receivedStudioMessage_ || fellBackToDirect_ || !webView) co_return;
  fellBackToDirect_ = true;
  Log("No studio message after " + std::to_string(std::lround(fallbackTimeoutSeconds)) +
      "s via the hosted shell - retrying as a direct load.");
  Load(LoadMode::DirectUrl);
}

// ---- what the page says

void NirkWebViewController::OnMessage(const std::string& text) {
  const std::optional<NirkStudioMessage> message = NirkStudioMessage::Parse(text);
  if (!message) return Log("[unparsed] " + text);
  if (message->Source == Console) return Log("[console:" + message->Type + "] " + message->ErrorMessage);
  if (message->Source == NirkStudioMessage::Shell)
    return Log("[shell] " + message->Type + (message->ErrorMessage.empty() ? "" : " - " + message->ErrorMessage));
  if (message->Source != NirkStudioMessage::Studio) return Log("[ignored source '" + message->Source + "'] " + text);
  // Only the studio's own messages get this far. Console and shell can speak while the studio
  // stays silent, and the watchdog has to go on then.
  receivedStudioMessage_ = true;
  StopWatchdog();
  HearStudio(*message);
}

void NirkWebViewController::HearStudio(const NirkStudioMessage& message) {
  if (message.Type == "studio.ready") {
    Log("studio.ready");
    StudioReady();
  } else if (message.Type == "studio.step") {
    Log("studio.step -> " + message.Step);
    StepChanged(message.Step);
  } else if (message.Type == "avatar.exported") {
    // An export without a link is of no use to a listener, so it's told as an error instead.
    if (!message.Avatar || message.Avatar->Url.empty()) {
      Log("avatar.exported arrived without a url: " + message.RawJson);
      return StudioError("avatar.exported had no url");
    }
    NirkAvatar avatar = *message.Avatar;
    avatar.Url = ResolveAgainstStudio(avatar.Url);
    avatar.PreviewUrl = ResolveAgainstStudio(avatar.PreviewUrl);
    Log("avatar.exported -> " + avatar.Url);
    AvatarExported(avatar);
  } else if (message.Type == "studio.closed") {
    Log("studio.closed");
    StudioClosed();
  } else if (message.Type == "studio.error") {
    const std::string text = message.ErrorCode + ": " + message.ErrorMessage;
    Log("studio.error -> " + text);
    StudioError(text);
  } else {
    Log("[unhandled type '" + message.Type + "'] " + message.RawJson);
  }
}

std::string NirkWebViewController::ResolveAgainstStudio(const std::string& url) {
  if (Text::IsBlank(url) || IsAbsolute(url)) return url;
  const size_t host = studioUrl_.find("://");
  if (host == std::string::npos) {
    Log("Could not resolve relative url '" + url + "' against studio url '" + studioUrl_ + "'.");
    return url;
  }
  // For a studio at /studio/edit?x=1 on some host, this is where "/studio" begins, or the end of
  // the link if nothing follows the host.
  const size_t path = std::min(studioUrl_.find_first_of("/?#", host + 3), studioUrl_.size());
  // The link without query and fragment. With it, "me.glb" becomes /studio/me.glb on that host,
  // "/out/me.glb" stays /out/me.glb there, and a link with "//" in front takes over only the
  // scheme and its colon.
  const std::string place = studioUrl_.substr(0, studioUrl_.find_first_of("?#", path));
  std::string whole;
  if (url.starts_with("//"))
    whole = studioUrl_.substr(0, host + 1) + url;
  else if (url.starts_with('/'))
    whole = studioUrl_.substr(0, path) + url;
  else
    whole = place.size() > path ? place.substr(0, place.rfind('/') + 1) + url : place + "/" + url;
  Log("Resolved relative url '" + url + "' -> " + whole);
  return whole;
}

void NirkWebViewController::CloseStudio() {
  // Comes first, or the watchdog could load the studio again after it was closed. StudioClosed
  // isn't raised here, but only when the page itself says so.
  StopWatchdog();
  if (webView) {
    webView->Close();
    webView->node().SetActive(false);
  }
  Log("Studio closed.");
}

void NirkWebViewController::OnDestroy() {
  // Without this the page could go on calling into a destroyed controller.
  if (subscribed_ && webView) webView->heard.Stop(this);
}
