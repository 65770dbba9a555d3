#pragma once

#include <filesystem>

#include <QVariantMap>

// The definition of a smart folder holds what the user chose ("ratingEnabled", "rating" …), and under
// "RawQueryDict" the query and the scopes that follow from it.
namespace smartFolderOptions {

inline constexpr int folderScope = 3; // of "scopeOp"

// Numbers and texts serve alike: "Y", "true" and 2 mean yes.
bool isOn(const QVariant &value);
bool wantsFlagged(const QVariantMap &options);
QList<int> labels(const QVariantMap &options);
void setLabels(QVariantMap &options, const QList<int> &labels);

QString expandedPath(QString path); // a leading "~" is the home folder

// The options with the query that they mean.
QVariantMap withQuery(QVariantMap options);
QString queryOf(const QVariantMap &definition); // empty when nothing is asked for
QStringList scopesOf(const QVariantMap &definition);

// Definitions, those in groups included, that search their folders where these have moved to.
QVariantList afterMove(
    QVariantList definitions, const std::filesystem::path &from, const std::filesystem::path &to);

// What a new user starts with.
QVariantList defaultList();

} // namespace smartFolderOptions
