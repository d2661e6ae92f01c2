"""How offices dress their papers: rules, heads, rows and ink in colours, tables without rules or below a seal."""
from types import SimpleNamespace

BLACK, WHITE = "000000", "FFFFFF"
PLAIN = SimpleNamespace(ink=None, rules=BLACK, head=(None, None), rows=(None, None), bare=False, sealed=False, alike=False)
HEADS = [("1F4E79", WHITE), ("C00000", WHITE), ("ED7D31", WHITE), ("7F7F7F", WHITE), ("548235", WHITE), ("D9E2F3", BLACK),
         ("FFE699", BLACK), ("C6E0B4", "1F4E79"), (None, "C00000"), (None, None)]
ROWS = [(None, None), (None, None), ("F2F2F2", None), ("DDEBF7", None), ("FCE4D6", None), ("E2EFDA", "F5FAF2"),
        ("DDEBF7", "EEF5FB")]


class Look:
    def __init__(self, rng):
        self.ink = rng.choice([None, None, "1F3864", "7B2020", "505050"])
        self.head, self.rows = rng.choice(HEADS), rng.choice(ROWS)
        self.rules = rng.choice([BLACK, "808080", "BFBFBF", "C00000", "E6A0A0", "2E75B6", "9DC3E6", "70AD47"])
        if all(self.rows):
            self.rules = rng.choice([WHITE, self.rules])
        self.bare, self.sealed, self.alike = (rng.random() < chance for chance in (0.2, 0.25, 0.2))
