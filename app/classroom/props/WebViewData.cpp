#include "app/classroom/props/WebViewData.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/NewSession.h"
#include "app/backend/client/Online.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

float WebViewData::WordsGrowth() { return Quelt::UI::QueltPhoneSize::IsPhone() ? 1.8f : 1; }

WebViewData& WebViewData::Build(Node& parent, int number, int32_t view, Vector2 size) {
  Node& node = parent.AddChild("WebScreen");
  node.Need<NetView>().view().TakeFixed(view);
  Node& screen = node.AddChild("Page");
  screen.SetLocalPose(Forward * 0.05f, Quaternion::Around(Up, 180), {size.x, size.y, 1});
  screen.SetActive(false);
  MeshRenderer& picture = screen.Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    made.SetMaterial(Material::Of("Standard/Unlit"));
    made.shadows = Shadows::Off;
  });
  Node& label = node.AddChild("User");
  const float growth = WordsGrowth();
  label.SetLocalPose(Up * (size.y / 2 + 0.06f + 0.07f * growth) + Forward * 0.05f, Quaternion::Around(Up, 180),
                     One * growth);
  MeshRenderer& plate = label.AddHiddenChild("Plate").Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Quad());
    made.SetMaterial(Material::Of("QUELT/TextPlate"));
    made.shadows = Shadows::Off;
  });
  ElementText& user = ElementText::Build(label.AddChild("Words"));
  user.node().SetLocalPosition(Forward * -0.01f);
  user.SetSize(0.8f);
  user.SetColor(SaidLine::Ink);  // on paper, as all that stands written in the room
  return node.Add<WebViewData>([&](WebViewData& made) {
    made.number_ = number;
    made.picture_ = picture;
    made.screenUser_ = user;
    made.plate_ = plate;
    made.screenWebView_ = node.Add<WebPage>([&](WebPage& page) {
      page.trust = {Online::Backend().address, Online::Backend().certificate.string()};
      page.SetSize(1280, static_cast<int>(1280 * size.y / size.x));
    });
  });
}

void WebViewData::OnCreate() {
  cameAt_ = Multiplayer::Client().Now();
  node().Get<NetView>()->view().calls.Add(std::string(Call), this, &WebViewData::OnChangeLinkForOthers);
  node().Get<NetView>()->view().calls.Add(std::string(CallForAll), this, &WebViewData::RPC_ChangeWebViewURL);
  QueltCreatorNet::PlayerLeft->Listen(this, &WebViewData::OnLeft);
  NewSession::RoomBegins->Listen(this, &WebViewData::BeginSession);
  screenWebView_->pictured.Listen(this, &WebViewData::ShowPicture);
  QueltLoc::Changed().Listen(this, &WebViewData::SayWhose);
}

bool WebViewData::IsWebAddress(std::string_view link) {
  const std::string small = Text::Lower(link.substr(0, 8));
  return small.starts_with("http://") || small.starts_with("https://");
}

bool WebViewData::Mine() const { return screenInUse() && owner_ == QueltCreatorNet::AccountOf(QueltCreatorNet::Me()); }

void WebViewData::Tell(const std::string& link, bool sharing) {
  if (sharing && screenInUse() && !Mine()) return refused();
  node().Get<NetView>()->Keep(Call, link, int32_t{number_}, sharing, QueltCreatorNet::NameOf(QueltCreatorNet::Me()));
}

// The sender in the message isn't believed: the room knows who it was.
void WebViewData::OnChangeLinkForOthers(const std::string& newLink, int32_t screenID, bool startedSharing,
                                        const std::string&, const SentBy& by) {
  if (screenID != number_ || !by.person) return;  // whoever said it has long left
  const std::string account = QueltCreatorNet::AccountOf(by.person);
  if (screenInUse() && account != owner_) {
    if (startedSharing) {
      Log::Info("[WebViewData] Screen already in use by " + ownerName_);
      if (by.person->local) refused();
    }
    if (Mine()) Answer(account, startedSharing, by.at);
    return;
  }
  if (!startedSharing) return Free();
  if (!newLink.empty() && !IsWebAddress(newLink)) return;
  owner_ = account;
  ownerName_ = QueltCreatorNet::NameOf(by.person);
  SayWhose();
  if (!newLink.empty()) Show(newLink);
  if (by.person->local && by.at < cameAt_) resumed(newLink);
}

// The room has kept the other's word: who comes later is to hear ours. If the other answers that in turn, both of us
// have the screen for our own. Then one gives way, or we would go on for ever.
void WebViewData::Answer(const std::string& other, bool shares, uint64_t at) {
  constexpr uint64_t Soon = 3000;  // milliseconds
  const bool isAnswer = shares && other == answered_ && at < answeredAt_ + Soon;
  answered_ = other;
  answeredAt_ = at;
  if (!isAnswer || owner_ < other) return Tell(link_, true);
  Tell("", false);
  refused();
}

void WebViewData::SetForAll(const std::string& link) { node().Get<NetView>()->Keep(CallForAll, link); }

// An empty address takes the page away.
void WebViewData::RPC_ChangeWebViewURL(const std::string& link, const SentBy& by) {
  if (!link.empty() && !IsWebAddress(link)) return;
  forAll_ = link;
  byLearner_ = by.sender ? !QueltPlayers::HostsHere(by.sender) : by.play;  // who came later may not know them
  if (!screenInUse()) Show(forAll_);
}

// Pages that learners have brought aren't for the next group. Those of whoever leads it may be prepared for it.
void WebViewData::BeginSession() {
  if (!forAll_.empty() && byLearner_) SetForAll("");
}

// The same address again is another try, if its page has failed.
void WebViewData::Show(const std::string& link) {
  if (std::exchange(link_, link) == link && (link.empty() || screenWebView_->picture())) return;
  if (link.empty()) {
    picture_->node().SetActive(false);
    screenWebView_->Close();
  } else if (WebPage::Possible()) {
    screenWebView_->Open(link);
  }
}

void WebViewData::ShowPicture() {
  if (link_.empty()) return;
  if (!screenWebView_->picture()) return picture_->node().SetActive(false);  // it has failed, or crashed
  picture_->material()->SetPicture(screenWebView_->picture());
  picture_->node().SetActive(true);
}

void WebViewData::SayWhose() { Say(screenInUse() ? QueltLoc::Get("web.streamBy", {ownerName_}) : ""); }

// On a plate, so that one can read it on any wall.
void WebViewData::Say(const std::string& words) {
  screenUser_->SetText(words);
  plate_->node().SetActive(!words.empty());
  const Vector2 size = screenUser_->Size() / WordsGrowth() + Vector2{0.16f, 0.05f};  // the plate grows with them
  plate_->node().SetLocalScale({size.x, size.y, 1});
  plate_->material()->Set("_Size", Vector4{size.x, size.y, 0, 0});
  plate_->material()->Set("_Radius", 0.03f);
  plate_->material()->SetColor(SaidLine::Paper);
}

void WebViewData::Free() {
  owner_.clear();
  ownerName_.clear();
  SayWhose();
  Show(forAll_);
}

void WebViewData::OnLeft(RoomPlayer& player) {
  const auto is = [&](const RoomPlayer* one) { return one != &player && QueltCreatorNet::AccountOf(one) == owner_; };
  if (screenInUse() && QueltCreatorNet::AccountOf(&player) == owner_ &&
      std::ranges::none_of(QueltCreatorNet::EveryoneNow(), is))
    Free();
}

// A page too small to read isn't drawn.
void WebViewData::OnFrame() {
  if (link_.empty() || Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + 0.3;
  const Camera* eye = Camera::Main();
  screenWebView_->SetSeen(eye && Distance(eye->node().position(), node().position()) < SeenFrom &&
                          eye->sight().Sees(picture_->WorldBounds()));
}
