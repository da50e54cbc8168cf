#include <algorithm>
#include <filesystem>

#include "base/Dates.h"
#include "base/Random.h"
#include "service/accounts/Accounts.h"
#include "service/accounts/Keys.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"

namespace {

constexpr int64_t Hour = 3600;

HttpResponse MyAvatar(Call& call, Database& database) {
  Rows rows = database.Ask("SELECT avatar, image FROM people WHERE id = ?", call.person.id);
  const bool known = rows.Next();
  std::string avatar(known ? rows.Text(0) : ""), image(known ? rows.Text(1) : "");
  return Reply::Data({{"user_id", std::to_string(call.person.id)},
                      {"avatar", avatar},
                      {"has_avatar", !avatar.empty()},
                      {"image", image}});
}

HttpResponse OpenStudio(Call& call, Database& database) {
  std::string key = Keys::Give(database, Keys::Kind::Studio, call.person.id, Hour);
  return Reply::Data({{"session_id", Secure::HexId()},
                      {"studio_url", call.backend.address + Routes::Base + "/avatars/studio?key=" + key},
                      {"expires_at", Dates::Utc(Dates::Now() + std::chrono::seconds(Hour))}});
}

// The people that lie ready, each with a portrait.
std::vector<std::string> Offered(const Backend& backend) {
  std::vector<std::string> names;
  std::error_code missing;
  for (const auto& file : std::filesystem::directory_iterator(backend.folder / "outputs", missing)) {
    std::filesystem::path portrait = file.path();
    if (portrait.extension() == ".glb" && std::filesystem::exists(portrait.replace_extension(".png")))
      names.push_back(portrait.stem());
  }
  std::ranges::sort(names);
  return names;
}

HttpResponse ShowStudio(Call& call) {
  std::string people;
  for (const std::string& name : Offered(call.backend)) {
    people +=
        "<button name=avatar value='" + name + "'><img src='/outputs/" + name + ".png' alt='" + name + "'></button>";
  }
  return Reply::Page(200,
                     "<style>form{display:grid;grid-template-columns:repeat(3,1fr);gap:.5em}img{width:100%}"
                     "button{border:0;border-radius:12px;background:#e8eef3;cursor:pointer}</style>"
                     "<h1>Who would you like to be?</h1><form method=post>" +
                         people + "</form>");
}

HttpResponse TakeAvatar(Call& call) {
  std::string name = call.form.Field("avatar");
  std::vector<std::string> known = Offered(call.backend);
  if (std::ranges::find(known, name) == known.end())
    return Reply::Page(400, "<h1>Nobody looks like that</h1><p>Please choose another one.");
  bool done = call.backend.storage.Write([&](Database& database) {
    int64_t person = Keys::Holder(database, Keys::Kind::Studio, call.Query("key"));
    return database.Run("UPDATE people SET avatar = ?, image = ? WHERE id = ?", "/outputs/" + name + ".glb",
                        Links::Here + ("outputs/" + name) + ".png", person) > 0;
  });
  return done ? Reply::Page(200, "<h1>This is you now</h1><p>You can close this page and go back to Quelt.")
              : Reply::Page(410, "<h1>This page is out of date</h1><p>Please open it again from Quelt.");
}

}  // namespace

void AddAvatars(Backend& backend) {
  backend.routes.Reads("GET /avatars/me", MyAvatar);
  backend.routes.Writes("POST /avatars/sessions", OpenStudio);
  backend.routes.Public("GET /avatars/studio", ShowStudio, Routes::Page);
  backend.routes.Public("POST /avatars/studio", TakeAvatar, Routes::Page);
}
