#pragma once
#include <optional>
#include <string>

#include "service/routing/Routes.h"

// Keys with which people show that they have signed in. Each is random, goes out once, and is kept only as a hash with
// an end.
namespace Keys {

enum class Kind { SignIn = 1, Refresh = 2, Ticket = 3, Recovery = 4, Studio = 5, Approval = 6, Agent = 7, Device = 8 };

std::string Give(Database& database, Kind kind, int64_t person, int64_t seconds);
// One that is only good for something: who shows it adds the same words.
std::string GiveFor(Database& database, Kind kind, const std::string& about, int64_t person, int64_t seconds);
// One that is signed instead of kept, for a full disk. It ends with the password, and can't be ended before.
std::string Sign(Database& database, Kind kind, int64_t person, int64_t seconds);
using Maker = std::string (*)(Database&, Kind, int64_t, int64_t);
void MakeSecret(Database& database);  // that signs them; once
// The person who holds a key; 0 if it is unknown or has ended.
int64_t Holder(Database& database, Kind kind, std::string_view key);
void End(Database& database, Kind kind, std::string_view key, int64_t seconds);  // no later than in so many

Person PersonOf(Database& database, int64_t id);  // nobody where there is no such account
// The person who sent a request, by its "Authorization"; a Refusal of 401 when nobody is signed in.
Person Asker(Database& database, const HttpRequest& request, bool localAccounts);

constexpr int64_t LongestSigned = 24 * 3600;  // seconds
int64_t Now();                                // seconds since 1970

}  // namespace Keys
