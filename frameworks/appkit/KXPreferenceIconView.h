#pragma once

#include <QListWidget>

// Actions as icons with their titles below, in rows. A click triggers one.
class KXPreferenceIconView : public QListWidget {
public:
    static constexpr QSize buttonSize{85, 60};

    explicit KXPreferenceIconView(int iconsPerRow);

    // The view grows to show them all.
    void addChoice(QAction *choice);

private:
    const int m_iconsPerRow;
};
