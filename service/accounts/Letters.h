#pragma once
#include <string>

class Backend;

// The service sends no mail of its own: it writes each letter into the folder "mail" beside its database. Throws a
// Refusal where it can't.
void SendLetter(const Backend& backend, const std::string& to, const std::string& subject, const std::string& text);
