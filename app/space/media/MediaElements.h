#pragma once

// Elements that show a film or a document, or can be heard.
void ShowMediaElements();
// Whoever was away for a moment has missed what plays now, and which page is open.
void TellMediaToWhoReturns();
