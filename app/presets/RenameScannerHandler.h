#pragma once

#include <filesystem>

#include <QDateTime>

// Makes names for files and folders out of patterns such as "%n%T%c": everything stands for itself, but "%"
// and a letter for one of the values below. Between the two there may be what printf allows there, without
// effect.
struct RenameScannerHandler {
    QString name; // %n, without extension
    QString extension; // %E, without its dot
    QString customName; // %N
    QString separator; // %T
    // %c, with at least this many digits. Whoever uses a name counts on.
    qint64 counter = 1;
    int counterDigits = 1;
    QDateTime date; // of the image; its parts have letters of their own
    QDateTime currentDate;

    QString stringWithFormat(const QString &pattern) const;

private:
    QString textFor(const QString &specifier) const;
    QString counterText() const;
};

// The path within a folder that a name stands for, where each "/" begins a new level. Names come from
// presets, which may come from anywhere, so a name that could leave the folder throws std::invalid_argument.
std::filesystem::path relativePath(const QString &name);
