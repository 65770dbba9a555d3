#pragma once

#include "IVImage.h"

#include <set>

class IVObjectsController;

// The images that people have selected in a list, or look at in a viewer. What an edit takes out of a filter
// or a search stays listed until they have gone on: the next key must not meet a neighbour.
class ImagesInUse : public QObject {
    Q_OBJECT
public:
    void addList(const IVObjectsController &list);
    void removeList(const IVObjectsController &list);

    bool contains(const KXFSRef &file) const;
    std::set<std::string> paths() const; // of those whose files aren't gone

Q_SIGNALS:
    void changed();

private:
    QList<const IVObjectsController *> m_lists;
};
