"""Judges each word of a page by its letters and by what stands around it."""
import torch
import torch.nn.functional as F
from torch import nn

LETTERS = 12  # seen of a word, the last four of a long one among them
CLASSES = 9  # none, then as in sensitive_category.h
SIZE = 128


class Beside(nn.Module):
    """What a word says together with those `far` before and behind it."""

    def __init__(self, far):
        super().__init__()
        self.far = far
        self.mix = nn.Linear(3 * SIZE, SIZE)

    def forward(self, x):
        around = F.pad(x, (0, 0, self.far, self.far))
        return self.mix(torch.cat([around[:-2 * self.far], x, around[2 * self.far:]], 1))


class Network(nn.Module):
    def __init__(self, alphabet, unseen=0.25, drop=0.1):
        """`unseen`: of the words in training, which makes it look at their surroundings."""
        super().__init__()
        self.unseen = unseen
        self.letters = nn.ModuleList(nn.Embedding(len(alphabet) + 2, SIZE, 0) for _ in range(3))  # before, own, after
        for table in self.letters:
            nn.init.normal_(table.weight, 0, 0.3)
            table.weight.data[0] = 0
        self.word = nn.Linear(SIZE, SIZE)
        self.hidden = nn.Parameter(torch.zeros(SIZE))
        self.place = nn.Linear(3 + 7, SIZE)
        self.drop = nn.Dropout(drop)
        self.rounds = nn.ModuleList(
            nn.ModuleDict({
                "beside": nn.ModuleList(Beside(far) for far in (1, 2, 4)),
                "norms": nn.ModuleList(nn.LayerNorm(SIZE) for _ in range(4)),
                "around": nn.Linear(SIZE * 9, SIZE),
            }) for _ in range(4)
        )
        self.answer = nn.Sequential(nn.Linear(SIZE, SIZE), nn.ReLU(), nn.Dropout(drop), nn.Linear(SIZE, CLASSES))

    def forward(self, letters, words, places, neighbors, columns, spans, kept=None, pages=None):
        """The chances' logarithms. All are rows of numbers, as word_judge.cpp makes them. `kept`: 0 for the empty words
        between pages that are learnt together, `pages`: of which of them each line is."""
        letters, line, spans = letters.long(), words[:, 0].long(), spans.long()
        padded = F.pad(letters, (1, 1))
        seen = self.letters[0](padded[:, :-2]) + self.letters[1](letters) + self.letters[2](padded[:, 2:])
        word = self.word(F.relu(seen).amax(1))
        if self.training:
            word = torch.where((torch.rand(len(word)) < self.unseen)[:, None], self.hidden, word)
        x = F.relu(word + self.place(torch.cat([words[:, 1:], places[line]], 1)))
        in_columns = self.columns_of(columns.long(), len(places))
        lengths = (spans[:, 1:] - spans[:, :1]).clamp(min=1)
        for step in self.rounds:
            for beside, norm in zip(step["beside"], step["norms"]):
                x = x + self.drop(F.relu(beside(norm(x) if kept is None else norm(x) * kept)))
            sums = F.pad(step["norms"][3](x).cumsum(0), (0, 0, 1, 0))
            lines = (sums[spans[:, 1]] - sums[spans[:, 0]]) / lengths
            near = F.pad(lines, (0, 0, 0, 1))[neighbors.long()].flatten(1)
            around = torch.cat([lines, near, in_columns(lines), self.page_of(lines, pages)], 1)
            x = x + self.drop(F.relu(step["around"](around)))[line]
        return self.answer(x).log_softmax(1)

    def page_of(self, lines, pages):
        """What the whole page of each line says on average."""
        if pages is None:
            return lines.mean(0, keepdim=True).expand(lines.shape)
        count = int(pages[-1]) + 1
        sums = torch.zeros(count, SIZE).index_add(0, pages, lines)
        return (sums / torch.bincount(pages)[:, None])[pages]

    def columns_of(self, columns, count):
        """Tells what the cells in the column of each line say on average."""
        if self.training:  # quick with many pages, but no exported network can do it
            columns = columns[:, 0]
            cells = torch.zeros(count + 1).index_add(0, columns, torch.ones(count)).clamp(min=1)[:, None]
            in_table = (columns < count).float()[:, None]
            return lambda lines: (torch.zeros(count + 1, SIZE).index_add(0, columns, lines) / cells)[columns] * in_table
        own = (columns == torch.arange(count)).float()
        cells = own.sum(0).clamp(min=1)[:, None]
        return lambda lines: own @ (own.t() @ lines / cells)
