/*
 * Prints a poem on its stone and opens a window in which it can be read and its recording played.
 * OnCreate prints the words and makes the stone usable; Open builds the window and shows it once
 * Build and Show have set up the buttons. The players object holds the sound and its state: the
 * buttons act on it, and its Changed leads back to Show. The poem's number and players must be set
 * before OnCreate.
 */
#include "app/worlds/museum/PoemWindow.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/museum/PrintedWords.h"
#include "app/worlds/museum/SDK_Poesie_AudioPlayerManager.h"
#include "engine/scene/Application.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

void PoemWindow::OnCreate() {
  const std::string key = "museum.poem." + std::to_string(poem);
  PrintedWords::Add(node(), {{0, 0.454f, 0.078f}, 14, {0.5f, 0.58f}}, key + ".title", {key + ".by", key + ".text"});
  node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.SetPrompt("museum.poem.read", "menu_book");
    use.height = 1.1f;
    use.distance = 1.8f;
    use.highlight = false;
    use.targetArea = {this, [this](Bounds& area) {
                        const Vector3 middle = node().position() + Up * 0.9f;
                        area = {middle - One * 0.1f, middle + One * 0.1f};
                      }};
    // While the window is open the stone offers nothing; a no that was given before is kept.
    use.available = {this, [this](bool& may) { may = may && !window_; }};
    use.Interacted.Listen(this, &PoemWindow::Open);
  });
  players->Changed.Listen(this, &PoemWindow::Show);
}

void PoemWindow::Open() {
  if (window_) return;
  const std::string key = "museum.poem." + std::to_string(poem);
  window_ = CreatorUI::MakeModal("Poem", key + ".title", 520);
  PlayPaper::Under(*window_);
  window_->InPlay();
  window_->Kicker(QueltLoc::Get(key + ".by"));
  window_->Closing.Listen(Action<>(this, &PoemWindow::Close));
  CreatorUI::Words(*window_->body, QueltLoc::Get(key + ".text"), TextRole::Body);
  Build();
  Show();
  window_->Show(true);
}

void PoemWindow::Build() {
  Box& row = CreatorUI::Row(*window_->body, "Listen", 10, 44);
  const auto button = [&](const char* key, const char* icon, const Action<>& press) {
    return Ref<QueltButton>(CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, press));
  };
  // Both buttons share one action, since Play pauses a poem that is playing; Show leaves one of
  // the two visible.
  const Action<> play(this, [this] { players->Play(poem); });
  play_ = button("museum.poem.play", "play_arrow", play);
  pause_ = button("museum.poem.pause", "pause", play);
  stop_ = button("museum.poem.stop", "stop", {players.Get(), &SDK_Poesie_AudioPlayerManager::Stop});
  heard_ = Quelt::UI::ProgressBar::Add(row, "Track");
  left_ = CreatorUI::Words(*window_->body, "", TextRole::BodySmall);
  quit_ = CreatorUI::Button(*window_->body, "museum.poem.quit", ButtonVariant::Secondary, "logout",
                            Action<>([] { Application::Now().AskToClose(); }));
}

void PoemWindow::Close() {
  // Dropped first: Stop raises Changed, and Show must then find no window. In the exercise a
  // paused recording is stopped here too, though its play has been counted.
  window_ = nullptr;
  // In the exercise each recording counts, and none can be stopped: it goes on to its end.
  if (!players->isLimitedPlayCount || players->State(poem) != AudioState::Playing) players->Stop();
}

void PoemWindow::Show() {
  if (!window_) return;
  const bool plays = players->State(poem) == AudioState::Playing;
  play_->node().SetActive(!plays);
  pause_->node().SetActive(plays);
  // The listening task may begin and end while somebody reads.
  const bool limited = players->isLimitedPlayCount;
  stop_->node().SetActive(!limited);
  left_->node().SetActive(limited);
  quit_->node().SetActive(limited);
  play_->SetInteractable(players->MayPlay(poem));
  stop_->SetInteractable(players->MayStop(poem));
  if (!limited) return;
  const int left = std::max(players->Remaining(), 0);
  left_->SetText(QueltLoc::Get("museum.poem.left",
                               {std::to_string(left), left ? "" : "\n" + QueltLoc::Get("museum.poem.mayQuit")}));
  // At 0 the text already speaks of quitting, but the button waits until the last recording has
  // ended.
  quit_->SetInteractable(players->MayQuit());
}

void PoemWindow::OnFrame() {
  // The bar belongs to the window, so it is touched only while that is open.
  if (window_) heard_->Set(players->Heard(poem));
}
