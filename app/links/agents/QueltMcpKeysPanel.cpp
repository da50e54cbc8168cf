/*
 * Shows the person's agent keys in a window: it lists, makes and deletes them, shows what was done
 * with each and can undo a change. The requests go through Call as coroutines, and the panel may
 * be closed or its rows replaced while one waits. So the counters asked_ and closed_, and the Ref
 * to a row's box, are checked after the wait before anything is drawn. A new key is held in
 * secret_ from MakeKey until Close, and the copy buttons take it from there.
 */
#include "app/links/agents/QueltMcpKeysPanel.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/links/agents/QueltMcpLink.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/scene/Scene.h"
#include "rooms/web/WebRequest.h"

using Quelt::Creator::CreatorUI;
using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace Quelt::Mcp {

namespace {

constexpr float Least = 300, Most = 720;  // its height

// The service counts in milliseconds, so 1500 becomes 1.5 seconds. Anything but a whole number
// gives an empty text, which AddRow reads as a key that was never used.
std::string When(const Json& milliseconds) {
  const auto at = AsWhole(milliseconds);
  return at ? QueltDates::DayTime(Dates::FromSeconds(static_cast<double>(*at) / 1000)) : "";
}

// One call of an agent, in words for people. Most calls only tell it about the scene.
std::string Deed(const Json& call) {
  const std::string key = "mcp.did." + TextOf(call, "tool");
  // A tool without words of its own is described as a look at the scene.
  std::string words = QueltLoc::Get(QueltLoc::Exists(key) ? key : "mcp.did.look");
  return FlagOf(call, "ok") ? words : QueltLoc::Get("mcp.did.failed", {words});
}

// The result is a reference into tree, so tree must outlive it. The empty list is static for the
// same reason: a local one would be gone on return.
const Json& ListOf(const Json& tree, std::string_view key) {
  static const Json none = Json::array();
  const Json& list = PartOf(tree, key);
  return list.is_array() ? list : none;
}

}  // namespace

void QueltMcpKeysPanel::Open() {
  if (!QueltMcpLink::SignedIn()) return;
  // The panel is built once and then reused, so what one visit leaves behind must be cleared in
  // Close or set back here.
  if (!instance) {
    instance = Scenes::Kept().Add("QueltMcpKeysPanel").Add<QueltMcpKeysPanel>();
    instance->Build();
    // The next person at this device must not see the keys.
    LogoutManager::SignedOut->Listen(Action<>(&QueltMcpKeysPanel::Close));
  }
  instance->modal_->Show(true);
  // Close empties the key's words but leaves its card as it was; this brings back the view without
  // a new key.
  instance->ShowSecret(false);
  instance->Refresh();
}

// Both the window's closing and a sign-out lead here, so it has to cope with there being no panel
// yet.
void QueltMcpKeysPanel::Close() {
  if (!instance) return;
  instance->secret_.clear();
  instance->secretWords_->SetText("");
  instance->nameField_->SetQuietly("");
  CreatorUI::Clear(*instance->list_);
  // Raising both counters makes answers still on their way worthless: LoadKeys compares the first
  // and MakeKey the second. Without this a late answer could put keys back into a closed panel.
  ++instance->asked_;
  ++instance->closed_;
  instance->modal_->Show(false);
}

// ---- building

void QueltMcpKeysPanel::Build() {
  constexpr float Width = 680;
  modal_ = CreatorUI::MakeModal("QueltMcpKeys", "mcp.keys.title", Width, Least, true, PanelOrder);
  modal_->canvas->node().SetParent(&node());
  modal_->Closing.Listen(Action<>(&QueltMcpKeysPanel::Close));
  Node& body = *modal_->body;
  CreatorUI::Hint(body, "mcp.keys.line");
  BuildSecret(body);

  Box& web = CreatorUI::Card(body, "Web");
  addressCard_ = web;
  CreatorUI::Label(web, "mcp.keys.webLine", TextRole::Caption, ColorRole::TextSecondary);
  CreatorUI::Button(CreatorUI::Row(web, "Copy", 10), "mcp.keys.copyAddress", ButtonVariant::Secondary, "content_copy",
                    {this, &QueltMcpKeysPanel::CopyAddress}, ControlSize::Small);

  CreatorUI::Overline(body, "mcp.keys.yours");
  list_ = CreatorUI::Column(body, "List", 8);
  CreatorUI::Overline(body, "mcp.keys.new");
  Box& row = CreatorUI::Row(body, "New", 10);
  constexpr int LongestName = 60;  // that the service takes
  nameField_ = CreatorUI::Field(row, "mcp.keys.namePlaceholder", "", {});
  nameField_->limit = LongestName;
  Factory::FillWidth(CreatorUI::FieldBoxOf(*nameField_));
  create_ =
      CreatorUI::Button(row, "mcp.keys.create", ButtonVariant::Primary, "add", {this, &QueltMcpKeysPanel::Create});
  // Submitting the field does the same as the button, but only while the button is usable. MakeKey
  // disables it during its request, so pressing Enter twice doesn't make two keys.
  nameField_->submitted.Listen(Action<const std::string&>(this, [this](const std::string&) {
    if (create_->Usable()) Create();
  }));
  status_ = CreatorUI::Words(body, "", TextRole::BodySmall, ColorRole::Warning);
  status_->node().SetActive(false);
}

void QueltMcpKeysPanel::BuildSecret(Node& body) {
  Box& card = CreatorUI::Card(body, "Secret");
  secretCard_ = card;
  CreatorUI::Label(card, "mcp.keys.once", TextRole::BodySmall, ColorRole::Warning);
  // The words stay empty until MakeKey puts the new key in.
  secretWords_ = CreatorUI::Words(card, "", TextRole::Caption);
  Box& copy = CreatorUI::Row(card, "Copy", 10);
  auto button = [&](Box& row, const char* key, ButtonVariant variant, const char* icon,
                    void (QueltMcpKeysPanel::*press)()) {
    CreatorUI::Button(row, key, variant, icon, {this, press}, ControlSize::Small);
  };
  button(copy, "mcp.keys.copyKey", ButtonVariant::Primary, "content_copy", &QueltMcpKeysPanel::CopySecret);
  button(copy, "mcp.keys.copyAddress", ButtonVariant::Secondary, "content_copy", &QueltMcpKeysPanel::CopyAddress);
  CreatorUI::Label(card, "mcp.keys.setupLine", TextRole::Caption, ColorRole::TextSecondary);
  Box& setup = CreatorUI::Row(card, "Setup", 10);
  button(setup, "mcp.keys.copyClaudeCode", ButtonVariant::Secondary, "terminal", &QueltMcpKeysPanel::CopyClaudeCode);
  button(setup, "mcp.keys.copyJson", ButtonVariant::Secondary, "data_object", &QueltMcpKeysPanel::CopyJson);
}

// The card of a new key has a button for the address, too.
void QueltMcpKeysPanel::ShowSecret(bool shown) {
  secretCard_->node().SetActive(shown);
  addressCard_->node().SetActive(!shown);
  create_->SetVariant(shown ? ButtonVariant::Secondary : ButtonVariant::Primary);  // first one copies the new one
}

// An empty key hides the line. The height is fitted again each time, as the line takes up room
// only while it is shown.
void QueltMcpKeysPanel::Say(std::string_view key) {
  status_->SetText(key.empty() ? "" : QueltLoc::Get(key));
  status_->node().SetActive(!key.empty());
  Fit();
}

void QueltMcpKeysPanel::Fit() { modal_->Hug(Least, Most); }

// ---- the service

Task<std::optional<Json>> QueltMcpKeysPanel::Call(std::string method, std::string path, std::optional<Json> body) {
  // A failed request and a reply that is no readable Json both come back as nullopt, so callers
  // have one case to handle. The body is optional, and the GET and DELETE calls here send none.
  const auto request = Make<WebRequest>(method, QueltMcpLink::BaseUrl() + path);
  request->timeout = 20;
  // The token is read anew for each request, so one that has changed since the panel was opened is
  // used at once.
  request->headers = {{"Authorization", "Bearer " + (UserData::Instance ? UserData::Instance->token : "")}};
  if (body) request->SetJson(WriteJson(*body));
  co_await request->Send(Online::Way());
  if (request->result == WebRequest::Result::Success) {
    if (Reading<Json> reply = ReadJson(request->body)) co_return std::move(*reply);
    co_return std::nullopt;
  }
  // The log gets the method, the path and the status, but neither the token nor the body, which
  // may hold a refresh token.
  Log::Warning("[Mcp] " + method + " " + path + " failed: " + std::to_string(request->status));
  co_return std::nullopt;
}

// ---- keys

Routine QueltMcpKeysPanel::LoadKeys() {
  const int asked = ++asked_;
  // This load takes the next number, and only the latest may draw. If a second starts while the
  // first waits, the first holds 1 against 2 and leaves, so an older list can't replace a newer
  // one.
  Say("");
  const std::optional<Json> reply = co_await Call("GET", "/keys");
  if (asked != asked_) co_return;
  // The old rows are cleared only now, so the list doesn't go blank while the request is under
  // way.
  CreatorUI::Clear(*list_);
  if (!reply || !PartOf(*reply, "keys").is_array()) {
    Say("mcp.keys.offline");
    co_return;
  }
  // If the reply names no address, the one known so far is kept.
  address_ = TextOf(*reply, "mcp", address_);
  const Json& keys = PartOf(*reply, "keys");
  if (keys.empty()) CreatorUI::Hint(*list_, "mcp.keys.none");
  for (const Json& key : keys) AddRow(key);
  Fit();
}

void QueltMcpKeysPanel::AddRow(const Json& key) {
  const std::string id = TextOf(key, "id"), used = When(PartOf(key, "lastUsedAt"));
  const bool ended = FlagOf(key, "deleted");
  Box& card = CreatorUI::Card(*list_, "Key");
  Box& line = CreatorUI::Row(card, "Line", 12);
  CreatorUI::Icon(line, "key", 20, ended ? ColorRole::TextMuted : ColorRole::Accent);
  Box& words = CreatorUI::Column(line, "Words", 2);
  Factory::FillWidth(words);
  auto text = [&](const std::string& said, TextRole role, ColorRole colour) {
    // These names were typed by people, so tags in them are turned off, and a name too long for
    // its line ends in an ellipsis.
    CreatorUI::Words(words, said, role, colour).SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  };
  text(TextOf(key, "name"), TextRole::BodySmall, ColorRole::TextPrimary);
  // Deleted goes before used: a key that was used and then deleted is shown as deleted.
  const std::string state = ended          ? QueltLoc::Get("mcp.keys.deleted")
                            : used.empty() ? QueltLoc::Get("mcp.keys.neverUsed")
                                           : QueltLoc::Get("mcp.keys.used", {used});
  text(TextOf(key, "hint") + "  ·  " + state, TextRole::Caption, ColorRole::TextSecondary);

  Box& activity = CreatorUI::Column(card, "Activity", 6);
  // The activity starts folded and empty, and is asked for only when it is opened, which spares a
  // request for each key in the list.
  activity.node().SetActive(false);
  CreatorUI::IconButton(line, "Activity", "history", "mcp.keys.activity",
                        Action<>(this, [this, id, box = Ref<Box>(activity)] { ToggleActivity(id, box); }));
  // A deleted key keeps its row and its activity, so its changes can still be seen and undone, but
  // it gets no button to delete it again.
  if (ended) return;
  CreatorUI::IconButton(line, "Delete", "delete", "mcp.keys.delete", Action<>(this, [this, id] { Run(Delete(id)); }));
}

Routine QueltMcpKeysPanel::Delete(std::string id) {
  // The row isn't removed here. The list is asked for again instead, so it shows what the service
  // now holds.
  if (co_await Call("DELETE", "/keys/" + id))
    Refresh();
  else
    Say("mcp.keys.offline");
}

void QueltMcpKeysPanel::Create() {
  const std::string name = Text::Trim(nameField_->text());
  if (name.empty()) return Say("mcp.keys.needName");
  // MakeKey reads the refresh token without a check of its own, so this has to come before it.
  if (!UserData::Instance || UserData::Instance->refreshToken.empty()) return Say("mcp.keys.offline");
  Run(MakeKey(name));
}

Routine QueltMcpKeysPanel::MakeKey(std::string name) {
  // The count of closings is remembered so that the answer can be told from one that arrives after
  // the panel was closed, even if it has been opened again since.
  const int closed = closed_;
  create_->SetInteractable(false);
  Say("");
  const std::optional<Json> reply =
      co_await Call("POST", "/keys", Json{{"name", name}, {"refreshToken", UserData::Instance->refreshToken}});
  // This must come before the check below: the panel is reused, and leaving first would keep the
  // button disabled the next time it is opened.
  create_->SetInteractable(true);
  // A key that arrives after closing is dropped without being shown, as someone else may be signed
  // in by then.
  if (closed != closed_) co_return;
  // A missing reply and a reply without a key are treated alike, as a failure.
  const std::string key = reply ? TextOf(*reply, "key") : "";
  if (key.empty()) {
    Say("mcp.keys.failed");
    co_return;
  }
  secret_ = key;
  address_ = TextOf(*reply, "mcp", address_);
  secretWords_->SetText(key);
  ShowSecret(true);
  nameField_->SetQuietly("");
  // The list is loaded again so that the new key gets its row; the key's card stays open
  // meanwhile.
  Refresh();
}

// ---- what was done with a key

void QueltMcpKeysPanel::ToggleActivity(const std::string& id, const Ref<Box>& box) {
  // The row may have been cleared by a reload of the list, and its box with it.
  if (!box) return;
  const bool shown = !box->node().active();
  box->node().SetActive(shown);
  // Each opening asks anew, so folding and unfolding brings the activity up to date.
  if (shown) Run(LoadActivity(id, box));
  Fit();
}

Routine QueltMcpKeysPanel::LoadActivity(std::string id, Ref<Box> box) {
  CreatorUI::Clear(*box);
  CreatorUI::Hint(*box, "mcp.keys.loading");
  const std::optional<Json> reply = co_await Call("GET", "/keys/" + id + "/activity");
  // The list may have been cleared or reloaded during the wait; then there is nothing left to draw
  // into.
  if (!box) co_return;
  CreatorUI::Clear(*box);
  if (!reply) {
    CreatorUI::Hint(*box, "mcp.keys.offline");
    co_return;
  }
  CreatorUI::Overline(*box, "mcp.keys.changes");
  const Json& changes = ListOf(*reply, "changes");
  if (changes.empty()) CreatorUI::Hint(*box, "mcp.keys.noChanges");
  for (const Json& change : changes) AddChange(id, box, change);

  CreatorUI::Overline(*box, "mcp.keys.calls");
  const Json& calls = ListOf(*reply, "calls");
  // Only the first MostCalls entries are shown, in the order in which the service sent them.
  for (size_t i = 0; i < std::min(calls.size(), MostCalls); ++i) {
    const bool good = FlagOf(calls[i], "ok");
    const std::string scene = TextOf(calls[i], "scene");
    // The scene is left out together with its dot when the call names none, so no empty gap stands
    // between deed and time.
    const std::string words =
        Deed(calls[i]) + (scene.empty() ? "" : "  ·  " + scene) + "  ·  " + When(PartOf(calls[i], "at"));
    CreatorUI::Words(*box, words, TextRole::Caption, good ? ColorRole::TextSecondary : ColorRole::Warning)
        .SetTags(false);
  }
  Fit();
}

void QueltMcpKeysPanel::AddChange(const std::string& id, const Ref<Box>& box, const Json& change) {
  // A whole number as the time of undoing marks the change as undone; null or a missing entry
  // means that it still stands.
  const bool undone = PartOf(change, "undoneAt").is_number_integer();
  const std::string label = TextOf(change, "label");
  Box& row = CreatorUI::Row(*box, "Change", 8);
  Label& words =
      CreatorUI::Words(row,
                       QueltLoc::Get("mcp.keys.changeLine",
                                     {label.empty() ? QueltLoc::Get("mcp.keys.unnamed") : label,
                                      TextOf(change, "scene"), IntOf(change, "count"), When(PartOf(change, "at"))}),
                       TextRole::Caption, undone ? ColorRole::TextMuted : ColorRole::TextPrimary);
  words.SetTags(false);
  Factory::FillWidth(words);
  if (undone) {
    CreatorUI::Label(row, "mcp.keys.undone", TextRole::Caption, ColorRole::TextMuted);
    return;
  }
  // The change's id is copied into the action, because the reply that holds the change is gone
  // once LoadActivity ends, long before a press.
  CreatorUI::Button(row, "mcp.keys.undo", ButtonVariant::Secondary, "undo",
                    Action<>(this, [this, id, batch = TextOf(change, "id"), box] { Run(Undo(id, batch, box)); }),
                    ControlSize::Small);
}

Routine QueltMcpKeysPanel::Undo(std::string id, std::string batch, Ref<Box> box) {
  if (box) {  // a second press would only say that it failed
    CreatorUI::Clear(*box);
    CreatorUI::Hint(*box, "mcp.keys.loading");
  }
  const std::optional<Json> reply = co_await Call("POST", "/keys/" + id + "/undo", Json{{"batch", batch}});
  // It is the presence of "undone" in the reply that counts, whatever its value.
  const bool undone = reply && reply->is_object() && reply->contains("undone");
  // A toast tells the outcome, as it can be seen even if the row or the whole panel is gone by
  // now.
  QueltToasts::ShowKey(undone ? "mcp.keys.undoneToast" : "mcp.keys.undoFailed");
  // The activity is loaded again after a failure too, since its rows and buttons were cleared
  // before the request.
  if (box) Run(LoadActivity(id, box));
}

// ---- copying

std::string QueltMcpKeysPanel::Address() const {
  // Until a reply of the service has named its address, one is put together from the base URL.
  return address_.empty() ? QueltMcpLink::BaseUrl() + "/mcp" : address_;
}

void QueltMcpKeysPanel::Copy(const std::string& text) {
  QueltClipboard::Copy(text);
  QueltToasts::ShowKey("mcp.keys.copied");
}

void QueltMcpKeysPanel::CopyAddress() { Copy(Address()); }

void QueltMcpKeysPanel::CopySecret() {
  // After Close there is no secret left, and the press copies nothing rather than a text without a
  // key.
  if (!secret_.empty()) Copy(secret_);
}

// The command carries address and key in one line. The header is put in quotes because it contains
// spaces, which a shell would otherwise split into several arguments.
void QueltMcpKeysPanel::CopyClaudeCode() {
  if (!secret_.empty())
    Copy("claude mcp add --transport http quelt " + Address() + " --header \"Authorization: Bearer " + secret_ + "\"");
}

void QueltMcpKeysPanel::CopyJson() {
  if (secret_.empty()) return;
  // The entry holds the same address and header as the command, and is nested under "mcpServers"
  // and then "quelt", so it can be merged with other servers in a settings file.
  const Json server = {{"type", "http"}, {"url", Address()}, {"headers", {{"Authorization", "Bearer " + secret_}}}};
  Copy(WriteJson({{"mcpServers", {{"quelt", server}}}}, true));
}

}  // namespace Quelt::Mcp
