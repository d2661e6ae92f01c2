"""All kinds of paper: what offices have on their desks every day, and what comes now and then."""
from kinds import official, people, rare, trade
from kinds.known import KINDS, RARE_KINDS

__all__ = ["KINDS", "RARE_KINDS", "official", "people", "rare", "trade"]
