#pragma once

class QDrag;

// File managers move no sidecars but those that they are given, so a drag of files has them as long as its
// target would move what it gets. Who copies, such as mail programs and browsers, wants none.
void offerCompanions(const QDrag &drag);
