#pragma once

#include <functional>

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>

#include "PathSetting.h"

class QPushButton;

// Controls that show a setting and change it at once. They follow when it changes elsewhere.
namespace settingControls {

// Runs now and after each change of the setting, as long as the control lives.
template <typename S> void follow(QWidget *control, const S &setting, std::function<void()> show)
{
    show();
    QObject::connect(&setting, &S::changed, control, std::move(show));
}

template <typename S> QCheckBox *checkBox(const QString &title, S &setting)
{
    auto *box = new QCheckBox(title);
    follow(box, setting, [box, &setting] { box->setChecked(setting()); });
    QObject::connect(box, &QCheckBox::clicked, box, [&setting](bool isOn) { setting.set(isOn); });
    return box;
}

// The setting is the number of the choice.
template <typename S> QComboBox *choice(const QStringList &titles, S &setting)
{
    auto *box = new QComboBox;
    box->addItems(titles);
    follow(box, setting, [box, &setting] { box->setCurrentIndex(int(setting())); });
    QObject::connect(
        box, &QComboBox::activated, box, [&setting](int index) { setting.set(decltype(setting())(index)); });
    return box;
}

// A slider with the caption of its value beside it.
QWidget *slider(int min, int max, const SettingBase &setting, std::function<int()> value,
    std::function<void(int)> set, std::function<QString()> caption);

// Gives a button the last part of a path, cut to a width in points, and the whole as its tool tip.
void showPath(QPushButton &button, const QString &path, int width);

// Shows a folder. A click lets the user choose another one.
QWidget *folderButton(PathSetting &setting, const QString &standard);

// Rows of controls in groups with one title each.
class Form : public QFormLayout {
public:
    Form();
    void addGroup(const QString &title, const std::vector<QWidget *> &controls);
};

} // namespace settingControls
